import type { CartItem } from './cart.ts';

/** A cart line as it is sent to another till. That till makes a new `cartKey`. */
export type CartTransferItem = Omit<CartItem, 'cartKey'>;

/** A cart that one till sends to another. */
export interface CartTransfer {
  id: number;
  syncId: string;
  sourceDeviceId: string;
  sourceDeviceName: string;
  /** Null if any till may take the cart. */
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
  /** Identifies the cart, so that a retry does not send it twice. The sending till generates this id. */
  syncId?: string;
};
