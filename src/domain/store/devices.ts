/** A phone, computer or browser that is signed in to the account. */
export interface PairedDevice {
  id: number;
  /** What the device calls itself in each request. */
  deviceId: string;
  platform: string | null;
  /** What somebody named it. */
  label: string | null;
  /** Who opened the last register on it. */
  lastCashier: string | null;
  firstSeenAt: string;
  lastSeenAt: string;
  /** The branch that it is locked to. */
  branchId: number | null;
  branchName: string | null;
  /** The registration of its tax invoices; all null without one. */
  birMin: string | null;
  birPtuNumber: string | null;
  birSerial: string | null;
  /** "YYYY-MM-DD" */
  birValidUntil: string | null;
  birActive: boolean | null;
  /** The last invoice number that it has issued. */
  birReceiptCounter: number | null;
}

/** What a device prints on its tax invoices; without a registration all null, and not active. */
export type InvoiceTerminal = Pick<PairedDevice, 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil'> & {
  active: boolean;
};

/** A number that was drawn for one invoice, and what is printed beside it. */
export interface InvoiceNumber {
  counter: number;
  min: string;
  ptuNumber: string;
  serial: string;
}

export type DeviceBranchLock = Pick<PairedDevice, 'branchId' | 'branchName'>;

export const MOST_LABEL_CHARS = 60;
