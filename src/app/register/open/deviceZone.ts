/**
 * Whether the time zone of this device differs from Manila's time. Singapore, for example, has the same time.
 * `toString` uses the time zone of the device.
 */
export const isOutsideShopTime = (): boolean => !new Date().toString().includes('GMT+0800');
