import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import type { Tone } from '../ui/index.ts';

export const statusTones: Record<PurchaseOrder['status'], Tone> = {
  draft: 'Amber',
  pending: 'Amber',
  ordered: 'Info',
  partially_received: 'Violet',
  received: 'Good',
  cancelled: 'Danger',
  expense: 'Info',
};

/** Red if less was received than ordered, green if it was more. */
export const differenceTone = (received: number, ordered: number): string | false =>
  (received < ordered && 'text-danger') || (received > ordered && 'text-good');
