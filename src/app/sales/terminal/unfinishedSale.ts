import { todayLocalDate } from '../../../domain/dates.ts';
import { devicePlatform } from '../../shell/platform.ts';
import type { Terminal } from './terminal.ts';

/** An open cart of a phone. It has a `saleId` if the phone has begun to store the sale. */
export interface UnfinishedSale extends Pick<Terminal, 'cart' | 'orderDiscPct' | 'priceMode' | 'saleId'> {
  /** The member, whose discount lowers the price, and the redeemed points. Older versions did not store them. */
  loyaltyCustomerId?: number;
  redeemPoints?: number;
  /** The day of the last change, such as "2026-12-23". Older versions did not store it. */
  day?: string;
}

/**
 * Keeps a copy of a phone's cart until it is emptied or the cashier has seen the result of the sale, in case the window
 * closes before. The copy is in IndexedDB, because `localStorage` is written to the disk only later, and an empty
 * battery could lose it.
 */
export function keepUnfinishedSale(sale: Terminal, before: Terminal) {
  if (devicePlatform() !== 'mobile') return;
  const { cart, orderDiscPct, priceMode, saleId, redeemPoints, completed } = sale;
  const { loyaltyCustomerId } = sale.payment;
  const isChanged =
    cart !== before.cart ||
    orderDiscPct !== before.orderDiscPct ||
    saleId !== before.saleId ||
    redeemPoints !== before.redeemPoints ||
    loyaltyCustomerId !== before.payment.loyaltyCustomerId;
  if (cart.length > 0) {
    const discounts = { orderDiscPct, redeemPoints, loyaltyCustomerId };
    const copy: UnfinishedSale = { cart, ...discounts, priceMode, saleId, day: todayLocalDate() };
    if (isChanged) void ask('readwrite', (store) => store.put(copy, KEY));
  } else if (!completed && (before.cart.length > 0 || before.completed)) {
    forgetUnfinishedSale();
  }
}

export function forgetUnfinishedSale() {
  if (devicePlatform() === 'mobile') void ask('readwrite', (store) => store.delete(KEY));
}

/** The unfinished sale that this phone has kept, if any. */
export async function readUnfinishedSale(): Promise<UnfinishedSale | undefined> {
  return devicePlatform() === 'mobile'
    ? ask<UnfinishedSale | undefined>('readonly', (store) => store.get(KEY))
    : undefined;
}

/**
 * Forgets the copy of an open cart, because the tab that shows this cart stays open and keeps it. The copy of a sale that
 * was sent stays, because its result may be unknown.
 */
export async function forgetOpenCart() {
  const sale = await readUnfinishedSale();
  if (sale && !sale.saleId) forgetUnfinishedSale();
}

const STORE = 'sales';
const KEY = 'sent';
let turn: Promise<unknown> = Promise.resolve();

/** Runs the requests one after the other. If one fails, selling goes on. */
function ask<T>(mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest): Promise<T | undefined> {
  const answer = turn.then(async () => {
    // Open the database each time, because Safari cuts the connections of a page that was in the background.
    const opening = indexedDB.open('orvek-sent-sale', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    await settled(opening);
    const database = opening.result;
    const transaction = database.transaction(STORE, mode, { durability: 'strict' });
    const request: IDBRequest<T> = act(transaction.objectStore(STORE));
    await settled(request);
    database.close();
    return request.result;
  });
  turn = answer.catch((error) => console.warn('[till] this sale is lost if the window closes:', error));
  return answer.catch(() => undefined);
}

const settled = (request: IDBRequest) =>
  new Promise((resolve, reject) => {
    request.onsuccess = resolve;
    request.onerror = () => reject(request.error);
  });
