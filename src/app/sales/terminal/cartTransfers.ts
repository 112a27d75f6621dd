import { useEffect } from 'react';
import type { CartTransfer } from '../../../domain/sales/cartTransfers.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { getDeviceId, isRefusal } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import { toast } from '../../ui/index.ts';
import { acceptCartTransfer, usePendingCarts } from '../api.ts';
import { holdSentCart, useAreHeldCartsLoaded } from './heldCarts.ts';

/** While the register is open, adds the carts that other tills send here to the held ones. */
export function useCartTransfers() {
  const deviceId = getDeviceId();
  const isOpen = useRegisterGate().ownFund !== null;
  const { data: pending } = usePendingCarts(isOpen);
  const isRead = useAreHeldCartsLoaded();
  useEffect(() => {
    if (!isOpen || !isRead) return;
    for (const cart of pending ?? []) if (cart.targetDeviceId === deviceId) void takeIn(cart);
  }, [pending, isOpen, isRead, deviceId]);
}

const taken = new Set<number>();

async function takeIn(cart: CartTransfer) {
  if (taken.has(cart.id)) return;
  taken.add(cart.id);
  const isRefused = await acceptCartTransfer(cart.id).then(
    () => false,
    // After a lost answer, the cart may be accepted anyway. It must be held here, or nobody has it.
    isRefusal,
  );
  if (isRefused) return;
  const name = cart.sourceDeviceName || cart.sourceDeviceId.slice(0, 8).toUpperCase();
  holdSentCart(cart, cart.note ? `From ${name} — ${cart.note}` : `From ${name}`);
  toast(`Cart from ${name} added to Hold area`);
  await refresh('pending-carts');
}
