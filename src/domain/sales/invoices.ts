import type { InvoiceTerminal } from '../store/devices.ts';
import type { PosSettings, ReceiptTemplate } from '../store/settings.ts';
import type { Order } from './orders.ts';

/** The head of a sales invoice: the business, and the registration of the terminal that gave it its number. */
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

/** The number that a sale has for good, and the registration of the till that gave it. */
export interface InvoiceStamp extends Pick<Order, 'birReceiptTemplate' | 'birMin' | 'birPtuNumber' | 'birSerial'> {
  siNumber: number;
}

/** What the tax office wants on an invoice, beside its number. */
export interface InvoiceHead {
  settings: Pick<PosSettings, 'birBusinessName' | 'birOwnerName' | 'birAddress' | 'birTin' | 'birVendorAccred'>;
  terminal: Partial<Pick<InvoiceTerminal, 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil'>>;
}

const AT_DEVICES = '(register this terminal under Settings → Devices)';

/** What has to be filled in before invoices can be printed. */
export function missingForInvoice({ settings, terminal }: InvoiceHead): string[] {
  const wanted: [string, string | null | undefined][] = [
    ['Business Name', settings.birBusinessName],
    ['Address', settings.birAddress],
    ['TIN', settings.birTin],
    [`MIN ${AT_DEVICES}`, terminal.birMin],
    [`PTU No ${AT_DEVICES}`, terminal.birPtuNumber],
    [`Serial No ${AT_DEVICES}`, terminal.birSerial],
  ];
  return wanted.flatMap(([label, value]) => (value ? [] : [label]));
}

export function invoiceInfo({ settings, terminal }: InvoiceHead, siNumber: number): BirInvoiceInfo {
  return {
    businessName: settings.birBusinessName ?? '',
    ownerName: settings.birOwnerName || null,
    address: settings.birAddress ?? '',
    tin: settings.birTin ?? '',
    min: terminal.birMin ?? '',
    ptuNumber: terminal.birPtuNumber ?? '',
    serial: terminal.birSerial ?? '',
    vendorAccred: settings.birVendorAccred || null,
    validUntil: terminal.birValidUntil ?? null,
    siNumber,
  };
}

/** As it is printed: "0000000123". */
export const invoiceNumberText = (siNumber: number): string => String(siNumber).padStart(10, '0');
