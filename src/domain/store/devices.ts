/** A phone, computer or browser that signed in to the account. */
export interface PairedDevice {
  id: number;
  /** The id from the header `x-orvek-device-id`. */
  deviceId: string;
  platform: string | null;
  /** The name that somebody gave the device. */
  label: string | null;
  /** Who opened the last register on it. */
  lastCashier: string | null;
  firstSeenAt: string;
  lastSeenAt: string;
  /** The branch that the device is locked to. */
  branchId: number | null;
  branchName: string | null;
  /** The registration for tax invoices. */
  birMin: string | null;
  birPtuNumber: string | null;
  birSerial: string | null;
  /** "YYYY-MM-DD" */
  birValidUntil: string | null;
  birActive: boolean | null;
  /** The next invoice of the device has the number after this one. */
  birReceiptCounter: number | null;
}

/** The registration that a device prints on its tax invoices. */
export type DeviceTaxRegistration = Pick<PairedDevice, 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil'> & {
  active: boolean;
};

/** The number of one invoice, and the registration that is printed with it. */
export interface InvoiceNumber {
  counter: number;
  min: string;
  ptuNumber: string;
  serial: string;
}

export type DeviceBranchLock = Pick<PairedDevice, 'branchId' | 'branchName'>;

export const MOST_LABEL_CHARS = 60;
