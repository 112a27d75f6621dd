import { useEffect } from 'react';
import type { CartTransfer } from '../../../domain/sales/cartTransfers.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { getDeviceId } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import { toast } from '../../ui/index.ts';
import { acceptCartTransfer, usePendingCarts } from '../api.ts';
import { holdSentCart, useAreHeldCartsLoaded } from './heldCarts.ts';

/** While the register is open, adds the carts that other tills send here to the held ones. */
export function useHoldSentCarts() {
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
  const name = cart.sourceDeviceName || cart.sourceDeviceId.slice(0, 8).toUpperCase();
  // Hold the cart before the request, because the cashier may leave the till meanwhile. A cart that is accepted but not
  // held would be lost.
  holdSentCart(cart, cart.note ? `From ${name} — ${cart.note}` : `From ${name}`);
  toast(`Cart from ${name} added to Hold area`);
  await acceptCartTransfer(cart.id).catch(() => {});
  await refresh('pending-carts');
}
