import { devicePlatform } from '../../shell/platform.ts';
import type { Terminal } from './terminal.ts';

/** A sale that a phone has begun to store. */
export type UnfinishedSale = Pick<Terminal, 'cart' | 'orderDiscPct' | 'priceMode' | 'saleId'>;

/**
 * Keeps a copy of a sale that a phone is storing, in case the window closes before the cashier has seen the result. The
 * copy is in IndexedDB, because `localStorage` is written to the disk only later, and an empty battery could lose it.
 */
export function keepUnfinishedSale(sale: Terminal, before: Terminal) {
  if (devicePlatform() !== 'mobile') return;
  const { cart, orderDiscPct, priceMode, saleId, completed, posting } = sale;
  const isSent = posting && !before.posting;
  // After a failed try, the cashier may change the cart before the next one.
  const isChanged = saleId !== undefined && (cart !== before.cart || orderDiscPct !== before.orderDiscPct);
  if (isSent || isChanged) {
    void ask('readwrite', (store) =>
      store.put({ cart, orderDiscPct, priceMode, saleId } satisfies UnfinishedSale, KEY),
    );
  } else if (!saleId && !completed && (before.saleId || before.completed)) {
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
