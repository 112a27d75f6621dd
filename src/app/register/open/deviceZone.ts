/**
 * Whether the time zone of this device has another time than Manila. Singapore's and others have the same. `toString` tells
 * the zone of the device itself.
 */
export const isOutsideShopTime = (): boolean => !new Date().toString().includes('GMT+0800');
