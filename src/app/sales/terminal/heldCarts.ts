import { useEffect, useSyncExternalStore } from 'react';
import { priceKey } from '../../../domain/catalog/promotions.ts';
import { randomId } from '../../../domain/randomId.ts';
import type { CartTransfer } from '../../../domain/sales/cartTransfers.ts';
import { type HeldCart, nextHeldLabel } from '../../../domain/sales/heldCarts.ts';
import { localStoreGet, localStoreSet, toast } from '../../ui/index.ts';
import { attachCustomer, changeTerminal, currentTerminal, startNewSale } from './terminal.ts';

/**
 * The carts that the signed-in person holds on this device. `owner` is the key they are stored under, undefined until
 * they are loaded.
 */
let held: { owner?: string; carts: readonly HeldCart[] } = { carts: [] };
const watchers = new Set<() => void>();

export const useHeldCarts = (): readonly HeldCart[] => useSyncExternalStore(watch, () => held.carts);
/** Whether the held carts are loaded. Until then, none can be added. */
export const useAreHeldCartsLoaded = (): boolean => useSyncExternalStore(watch, () => held.owner !== undefined);

function watch(onChange: () => void) {
  watchers.add(onChange);
  return () => watchers.delete(onChange);
}

/** Loads the carts that this person holds on this device. */
export function useLoadHeldCarts(userId: number | undefined) {
  useEffect(() => {
    const owner = `heldCarts.${userId ?? 'anon'}`;
    let isCurrent = true;
    async function read() {
      const stored = await localStoreGet(owner);
      if (isCurrent) show({ owner, carts: Array.isArray(stored) ? stored.filter(isHeldCart) : [] });
    }
    void read();
    // Another window may have held a cart. Read the list again, or the next change here would overwrite it without that
    // cart.
    const readAgain = ({ key }: StorageEvent) => key === owner && void read();
    window.addEventListener('storage', readAgain);
    return () => {
      isCurrent = false;
      window.removeEventListener('storage', readAgain);
      show({ carts: [] });
    };
  }, [userId]);
}

function isHeldCart(stored: unknown): stored is HeldCart {
  const { id, label, cart }: Partial<HeldCart> = stored ?? {};
  return typeof id === 'string' && typeof label === 'string' && Array.isArray(cart);
}

function show(next: typeof held) {
  held = next;
  for (const tell of watchers) tell();
}

function keep(carts: readonly HeldCart[]) {
  show({ ...held, carts });
  if (held.owner) localStoreSet(held.owner, carts);
}

/** For F5 and the Hold button: holds the cart, or lists the held ones if the cart is empty. */
export function holdOrShowHeld() {
  if (currentTerminal().cart.length === 0 && held.carts.length > 0) changeTerminal({ dialog: 'heldOrders' });
  else holdCart();
}

export function holdCart() {
  const { cart, orderDiscPct: discPct, payment, posting } = currentTerminal();
  const { loyaltyCustomerId } = payment;
  if (posting || !held.owner) return;
  if (cart.length === 0) return toast('Cart is empty — nothing to hold');
  const label = nextHeldLabel(held.carts);
  keep([...held.carts, { id: randomId(), label, cart, discPct, loyaltyCustomerId, savedAt: Date.now() }]);
  // Clears the attached customer and the payment too, because they are not the next customer's.
  startNewSale();
  toast(`Cart held as ${label} — press F5 or use Held button to recall`);
}

/** Holds a cart from another till until somebody recalls it here. */
export function holdSentCart({ id: transferId, items, discountPct: discPct }: CartTransfer, label: string) {
  const id = `transfer-${transferId}`;
  if (held.carts.some((each) => each.id === id)) return;
  const cart = items.map((item) => ({ ...item, cartKey: priceKey(item.productId, item.priceType) }));
  keep([...held.carts, { id, label, cart, discPct, savedAt: Date.now() }]);
}

/** Brings back a held cart. If there is a current cart, it is held instead. */
export function recallHeldCart({ id, label, cart, discPct, loyaltyCustomerId }: HeldCart) {
  const terminal = currentTerminal();
  if (terminal.posting) return;
  if (terminal.cart.length > 0) holdCart();
  keep(held.carts.filter((each) => each.id !== id));
  changeTerminal({
    cart,
    orderDiscPct: discPct,
    approval: undefined,
    selected: cart.at(-1)?.cartKey,
    dialog: undefined,
  });
  // If the held cart has no customer, the one who is attached now stays.
  if (loyaltyCustomerId !== undefined) attachCustomer(loyaltyCustomerId);
  toast(`Recalled ${label}`);
}

export function deleteHeldCart({ id, label }: HeldCart) {
  keep(held.carts.filter((each) => each.id !== id));
  toast(`Held cart "${label}" deleted`);
}
