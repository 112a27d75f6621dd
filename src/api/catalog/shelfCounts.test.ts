import { expect, test } from 'vitest';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import { startTestDevice } from '../testing.ts';

/** The facts about a shelf, which may differ from the stock that the shop has booked. */
interface Shelf {
  branchId: number;
  productId: number;
  there: number;
  /**
   * Missing pieces that nobody has booked by hand: now, and when the last booked count was made. Negative if more were
   * booked than are missing.
   */
  stolen: number;
  stolenWhenCounted: number;
  countedAt: number;
  /** Counts from before this time are void. */
  correctedAt: number;
}

/**
 * Simulates a shop with three branches that keeps selling while it counts. Each `seed` always gives the same events.
 */
async function playShop(seed: number, steps: number) {
  let time = Date.now();
  const device = await startTestDevice({ now: () => ++time });
  const any = (count: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  const ask = async (method: string, path: string, body?: object, deviceId = '') => {
    const answer = await device.ask(method, path, body, { 'x-orvek-device-id': deviceId });
    if (answer.status >= 300) throw new Error(`${method} ${path} ${JSON.stringify(body)}: ${answer.body?.error}`);
    return answer.body;
  };
  const depot = await ask('POST', '/branches', { name: 'Depot' });
  const branches: number[] = [...device.branchIds, depot.id];
  const shelves: Shelf[] = [];
  for (const name of ['Rice', 'Soap']) {
    const product = await ask('POST', '/products', { name, stock: 60, branchId: branches[0], pricePiece: 1 });
    for (const branchId of branches) {
      const there = branchId === branches[0] ? 60 : 0;
      shelves.push({
        branchId,
        productId: product.id,
        there,
        stolen: 0,
        stolenWhenCounted: 0,
        countedAt: 0,
        correctedAt: 0,
      });
    }
  }
  for (const branchId of branches) {
    await ask('POST', '/cash-funds/open', { openAmount: 0, branchId, deviceId: `till ${branchId}` });
  }
  const sales: { shelf: Shelf; id: number; itemId: number; quantity: number }[] = [];
  const inTransit: { to: Shelf; id: number; quantity: number }[] = [];
  const counts = new Map<number, { branchId: number; counted: Map<Shelf, Pick<Shelf, 'stolen' | 'countedAt'>> }>();

  const moves: ((shelf: Shelf, quantity: number) => Promise<unknown>)[] = [
    async (shelf, pieces) => {
      const quantity = pieces - 0.25 * any(4);
      const { productId, branchId } = shelf;
      const line = { productId, productName: '-', unitPrice: 1, quantity, subtotal: quantity };
      const sale = await ask('POST', '/orders', { items: [line], total: quantity }, `till ${branchId}`);
      sales.push({ shelf, id: sale.id, itemId: sale.items[0].id, quantity });
      shelf.there -= quantity;
    },
    async () => {
      const [sale] = sales.splice(any(sales.length || 1), 1);
      if (!sale) return;
      await ask('POST', `/orders/${sale.id}/void`, {});
      sale.shelf.there += sale.quantity;
    },
    async (shelf, quantity) => {
      const { productId, branchId } = shelf;
      await ask('POST', '/stock-adjustments', { productId, branchId, deltaQty: -quantity, reason: 'damage' });
      // Nothing leaves the shelf now: the pieces were missing already, or somebody books them by mistake.
      shelf.stolen -= quantity;
      shelf.correctedAt = time;
    },
    async (shelf, quantity) => {
      const { productId, branchId } = shelf;
      const { stock } = await ask('GET', `/products/${productId}`);
      await ask('PUT', `/products/${productId}`, { branchId, stock: stock + quantity * 3 });
      shelf.there += quantity * 3;
      shelf.correctedAt = time;
    },
    async (shelf, quantity) => {
      const to = shelves.find(
        ({ productId, branchId }) => productId === shelf.productId && branchId !== shelf.branchId,
      )!;
      if (shelf.there + shelf.stolen - shelf.stolenWhenCounted < quantity) return;
      const items = [{ productId: shelf.productId, qtyRequested: quantity }];
      const form = { fromBranchId: shelf.branchId, toBranchId: to.branchId, items, logisticsName: 'Jun' };
      const { id } = await ask('POST', '/stock-transfers', form);
      await ask('POST', `/stock-transfers/${id}/approve`);
      await ask('POST', `/stock-transfers/${id}/send`);
      shelf.there -= quantity;
      inTransit.push({ to, id, quantity });
    },
    async () => {
      const transfer = inTransit.shift();
      if (!transfer) return;
      await ask('POST', `/stock-transfers/${transfer.id}/receive`);
      transfer.to.there += transfer.quantity;
    },
    async (shelf, quantity) => {
      shelf.there -= quantity;
      shelf.stolen += quantity;
    },
    async ({ branchId }) => {
      const { id } = await ask('POST', '/stock-take-sessions', { name: 'Count', branchId });
      counts.set(id, { branchId, counted: new Map() });
    },
    ...Array(4).fill(async (shelf: Shelf) => {
      const [id, count] = [...counts].find(([, { branchId }]) => branchId === shelf.branchId) ?? [];
      if (!count) return;
      await ask('PUT', `/stock-take-sessions/${id}/counts`, { counts: { [shelf.productId]: shelf.there } });
      count.counted.set(shelf, { stolen: shelf.stolen, countedAt: time });
    }),
    async () => {
      const [id, { counted }] = [...counts][any(counts.size || 1)] ?? [0, { counted: new Map() }];
      if (counted.size === 0) return;
      await ask('POST', `/stock-take-sessions/${id}/commit`);
      counts.delete(id);
      for (const [shelf, { stolen, countedAt }] of counted) {
        if (countedAt > Math.max(shelf.countedAt, shelf.correctedAt))
          Object.assign(shelf, { stolenWhenCounted: stolen, countedAt });
      }
    },
  ];

  for (let step = 0; step < steps; step++) {
    const shelf = shelves[any(shelves.length)]!;
    const move = any(moves.length);
    await moves[move]!(shelf, 1 + any(5));
    const known = await device.database.all(
      'SELECT branch_id, product_id, CAST(stock AS REAL) FROM product_branch_stock',
    );
    const expected = shelves.map(({ there, stolen, stolenWhenCounted }) =>
      withoutRoundingNoise(there + stolen - stolenWhenCounted),
    );
    const found = shelves.map(
      ({ branchId, productId }) =>
        known.find(([branch, product]) => branch === branchId && product === productId)?.[2] ?? 0,
    );
    expect({ step, move, found }).toEqual({ step, move, found: expected });
  }
}

test.each([1, 2, 3])(
  'whatever happens while a shop counts, its shelves hold what was counted and what has moved since (%i)',
  async (seed) => {
    await playShop(seed, 250);
  },
);
