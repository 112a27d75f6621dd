import type { CartItem } from './cart.ts';

/** A line as it goes to another till, which gives it a key of its own. */
export type CartTransferItem = Omit<CartItem, 'cartKey'>;

/** A cart that one till sends to another. */
export interface CartTransfer {
  id: number;
  syncId: string;
  sourceDeviceId: string;
  sourceDeviceName: string;
  /** Null for whichever till takes it. */
  targetDeviceId: string | null;
  fromCashierId: number | null;
  fromCashierName: string | null;
  items: CartTransferItem[];
  discountPct: number;
  note: string | null;
  status: 'pending' | 'accepted' | 'cancelled';
  createdAt: string;
  updatedAt: string;
}

export type CartTransferForm = Pick<
  CartTransfer,
  'sourceDeviceId' | 'sourceDeviceName' | 'targetDeviceId' | 'items' | 'discountPct' | 'note'
> & {
  /** Given by the sender, so that a cart sent again after a lost answer arrives once. */
  syncId?: string;
};
