import type { DeviceTaxRegistration } from '../store/devices.ts';
import type { PosSettings, ReceiptTemplate } from '../store/settings.ts';
import type { Order } from './orders.ts';

/** The head of a sales invoice: the business, and the registration of the terminal that issued it. */
export interface BirInvoiceInfo {
  businessName: string;
  ownerName: string | null;
  address: string;
  tin: string;
  /** Machine identification number. */
  min: string;
  /** Permit to use. */
  ptuNumber: string;
  serial: string;
  vendorAccred: string | null;
  validUntil: string | null;
  siNumber: number;
}

export type InvoiceTemplate = Exclude<ReceiptTemplate, 'orvek'>;

/** The permanent invoice number of a sale, and the registration of the terminal that issued it. */
export interface InvoiceStamp extends Pick<Order, 'birReceiptTemplate' | 'birMin' | 'birPtuNumber' | 'birSerial'> {
  siNumber: number;
}

/** The details of the business and the tax registration of the device, which an invoice must show. */
export interface InvoiceHead {
  settings: Pick<PosSettings, 'birBusinessName' | 'birOwnerName' | 'birAddress' | 'birTin' | 'birVendorAccred'>;
  registration: Partial<Pick<DeviceTaxRegistration, 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil'>>;
}

const AT_DEVICES = '(register this terminal under Settings → Devices)';

/** The labels of required details that are missing. Invoices can only be printed when there are none. */
export function missingForInvoice({ settings, registration }: InvoiceHead): string[] {
  const wanted: [string, string | null | undefined][] = [
    ['Business Name', settings.birBusinessName],
    ['Address', settings.birAddress],
    ['TIN', settings.birTin],
    [`MIN ${AT_DEVICES}`, registration.birMin],
    [`PTU No ${AT_DEVICES}`, registration.birPtuNumber],
    [`Serial No ${AT_DEVICES}`, registration.birSerial],
  ];
  return wanted.flatMap(([label, value]) => (value ? [] : [label]));
}

export function invoiceInfo({ settings, registration }: InvoiceHead, siNumber: number): BirInvoiceInfo {
  return {
    businessName: settings.birBusinessName ?? '',
    ownerName: settings.birOwnerName || null,
    address: settings.birAddress ?? '',
    tin: settings.birTin ?? '',
    min: registration.birMin ?? '',
    ptuNumber: registration.birPtuNumber ?? '',
    serial: registration.birSerial ?? '',
    vendorAccred: settings.birVendorAccred || null,
    validUntil: registration.birValidUntil ?? null,
    siNumber,
  };
}

/** The invoice number as it is printed: "0000000123". */
export const invoiceNumberText = (siNumber: number): string => String(siNumber).padStart(10, '0');
