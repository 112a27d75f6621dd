/**
 * Whether the time zone of this device has another time than Manila. Singapore, for example, has the same time. `toString`
 * writes the zone of the device.
 */
export const isOutsideShopTime = (): boolean => !new Date().toString().includes('GMT+0800');
