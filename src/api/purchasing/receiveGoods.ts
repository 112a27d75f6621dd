import { and, inArray, sql } from 'drizzle-orm';
import { branchesTable, productsTable as p, purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { groupedBy } from '../../domain/groups.ts';
import { numberOrZero } from '../../domain/numbers.ts';
import { costShares } from '../../domain/purchasing/orderTotals.ts';
import { nextPaymentStatus } from '../../domain/purchasing/payments.ts';
import type { PurchaseOrderItem, ReceivedItem } from '../../domain/purchasing/purchaseOrders.ts';
import { isCostFinal, orderTotals, pricedDelivery, receivedPieces } from '../../domain/purchasing/receivedGoods.ts';
import {
  blendedCost,
  type CostUpdate,
  deliveredUnitCost,
  matchOrderedLines,
  netQuantity,
  type PriceUpdate,
  pieceCost,
  piecesPerUnit,
} from '../../domain/purchasing/receiving.ts';
import { pricedCostAfter } from '../../domain/purchasing/sellingPrices.ts';
import { branchStockOf, changeProductStock, resolveDefaultBranchId, type StockChange } from '../catalog/branchStock.ts';
import { changedProductSync } from '../catalog/productSync.ts';
import { markForRecountIfShort } from '../catalog/shelfCounts.ts';
import { belongsToAccount, findRow, newSyncId, updateRow } from '../frame/changes.ts';
import { isNumeric, optionalInstant } from '../frame/fields.ts';
import type { RouteRequest } from '../frame/request.ts';
import { shopTime } from '../frame/shopTime.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { type StoredPurchaseOrder, withParsedDiscount } from './purchaseOrderRecords.ts';
import { receivedAfterDelivery, receivedNow } from './receivedDay.ts';

interface Receipt {
  lines: ReceivedItem[];
  /**
   * Names the delivery. If two devices record it separately, both use this name, so that each ignores the other's goods.
   * The caller makes sure that this device has not recorded a delivery with this name before.
   */
  name?: string;
  /** Whether the order is closed with this delivery, because nothing more is expected. */
  isComplete: boolean;
  /** Cost prices that replace the new average cost. */
  costUpdates?: CostUpdate[];
  priceUpdates?: PriceUpdate[];
}

/**
 * Adds received goods to the stock, at their cost after discount and charges, and stores them in the order. A negative
 * quantity takes goods out again.
 */
export async function applyReceiveOperation(
  work: RouteRequest,
  order: StoredPurchaseOrder,
  receipt: Receipt,
): Promise<void> {
  const { isComplete, name } = receipt;
  const lines = pricedDelivery(order, receipt.lines);
  const ordered = matchOrderedLines(order.items, lines);
  const products = await findProducts(work, lines);
  const changes = new Map<number, ProductChange>();
  const costs = givenCosts(receipt);
  const prices = givenPrices(receipt);
  const shares = costShares(withParsedDiscount(order));
  const branchId = await branchOfOrder(work, order);
  const isClosed = (await findRow(work, branchesTable, branchId ?? undefined))?.active === false;
  const openId = isClosed ? await resolveDefaultBranchId(work) : branchId;

  for (const [at, line] of lines.entries()) {
    const product = products.get(numberOrZero(line.productId));
    const quantity = product ? netQuantity(line, product.isContainerDeposit) : 0;
    if (!product || quantity === 0) continue;
    const isTakenBack = numberOrZero(line.receivedQty) < 0;
    const packs = piecesPerUnit(line);
    const delta = quantity * packs;
    const delivered = { pieces: delta, cost: deliveredUnitCost(line, ordered[at], shares) / packs };
    // A later line with the same product continues with this cost and stock.
    product.cost = costs.get(product.id) ?? blendedCost({ pieces: product.stock, cost: product.cost }, delivered);
    product.stock += delta;
    changes.set(product.id, {
      ...prices.get(product.id),
      ...changes.get(product.id),
      costPrice: decimal(product.cost),
      ...(!isTakenBack && expiryOf(line, product.shelfLifeDays)),
    });
    const opId = name && `${name} ${at}`;
    const change = { productId: product.id, branchId, delta, reason: 'po_receive', opId } as const;
    // A delivery with a name is never split between two branches, because two devices that see different stock in the
    // closed branch would split it differently.
    const rest = isClosed && delta < 0 && !name ? await takeWhatIsLeft(work, change) : delta;
    await changeProductStock(work, { ...change, branchId: openId, delta: rest });
  }

  const receivedItems = [...(order.receivedItems ?? []), ...linesToStore(work, lines, products, name)];
  const status = isComplete ? 'received' : 'partially_received';
  await updateRow(work, t, order.id, {
    status,
    ...(isComplete ? receivedNow(work, order) : receivedAfterDelivery(work, order, receivedItems)),
    ...totalAfterReceipt({ ...order, status, receivedItems }),
    ...NOTHING_PENDING,
    branchId,
    receivedItems,
  });
  await doubtCounts(work, order, { branchId, receivedItems });
  const lastReceivedAt = new Date();
  const productOf = ({ productId }: ReceivedItem) => numberOrZero(productId);
  const delivered = groupedBy(
    lines.map((line, at) => ({ ...line, ordered: ordered[at] ?? line })),
    productOf,
  );
  const cameBefore = groupedBy(order.receivedItems ?? [], productOf);
  for (const [id, change] of changes) {
    const before = receivedPieces(cameBefore.get(id) ?? []);
    const pricedCost = pricedCostOf(products.get(id)!, change, { lines: delivered.get(id)!, before });
    await updateRow(work, p, id, { ...change, pricedCost, lastReceivedAt }, changedProductSync(work));
  }
}

/**
 * The new `pricedCost` of a product, the cost that its selling prices are meant for, after these lines were received or
 * taken out again.
 */
function pricedCostOf(
  product: Product,
  { pricePiece = String(product.pricePiece), priceWholesale = String(product.priceWholesale) }: ProductChange,
  /** `before`: the pieces that earlier deliveries of the order have brought. */
  { lines, before }: { lines: (ReceivedItem & { ordered: PurchaseOrderItem | ReceivedItem })[]; before: number },
): string | null {
  const came = lines
    .filter(({ receivedQty }) => numberOrZero(receivedQty) > 0)
    .map(({ ordered, ...line }) => ({ ordered: pieceCost(ordered), typed: pieceCost(line) }));
  const cost = pricedCostAfter(product, came, {
    // Some requests also send prices that have not changed.
    isNewPrice: Number(pricePiece) !== product.pricePiece || Number(priceWholesale) !== product.priceWholesale,
    isRest: before > 0,
    isGone: before + receivedPieces(lines) <= 0,
  });
  return cost === null ? null : decimal(cost);
}

/** The lines of a delivery as the order stores them. */
function linesToStore(work: Work, lines: ReceivedItem[], products: Products, name = newSyncId()): ReceivedItem[] {
  const receivedAt = new Date(shopTime(work)).toISOString();
  return lines.map(({ isDeleted, ...line }, at) => {
    const product = products.get(numberOrZero(line.productId));
    return {
      ...line,
      id: `${name} ${at}`,
      receivedAt,
      receivedByName: work.session.userName,
      ...(product ? { isContainerDeposit: product.isContainerDeposit } : { isDeleted: true }),
    };
  });
}

/**
 * Rounds to four places, without trailing zeros. "13.0000" would be sent as a change of "13", and undo the changes of
 * other devices.
 */
const decimal = (amount: number) => String(Number(amount.toFixed(4)));

type ProductChange = Partial<typeof p.$inferInsert>;
type Products = Awaited<ReturnType<typeof findProducts>>;
type Product = NonNullable<ReturnType<Products['get']>>;

async function findProducts(work: Work, lines: ReceivedItem[]) {
  const ids = lines.map(({ productId }) => numberOrZero(productId));
  const rows = await work.db
    .select({
      id: p.id,
      stock: realCast(p.stock),
      costPrice: realCast(p.costPrice),
      pricedCost: sql<number | null>`${realCast(p.pricedCost)}`,
      pricePiece: realCast(p.pricePiece),
      priceWholesale: realCast(p.priceWholesale),
      shelfLifeDays: p.shelfLifeDays,
      isContainerDeposit: p.isContainerDeposit,
    })
    .from(p)
    .where(and(belongsToAccount(work, p), inArray(p.id, ids)));
  // `cost` changes with the received lines, `costPrice` stays as it was before the delivery.
  return new Map(rows.map((product) => [product.id, { ...product, cost: product.costPrice }]));
}

function givenCosts({ costUpdates = [] }: Receipt): Map<number, number> {
  const given = costUpdates.filter(({ newCostPrice }) => isNumeric(newCostPrice) && Number(newCostPrice) >= 0);
  return new Map(given.map(({ productId, newCostPrice }) => [numberOrZero(productId), Number(newCostPrice)]));
}

function givenPrices({ priceUpdates = [] }: Receipt): Map<number, ProductChange> {
  const prices = new Map<number, ProductChange>();
  for (const { productId, newPricePiece, newPriceWholesale } of priceUpdates) {
    const id = numberOrZero(productId);
    prices.set(id, {
      ...prices.get(id),
      ...(numberOrZero(newPricePiece) > 0 && { pricePiece: decimal(numberOrZero(newPricePiece)) }),
      ...(numberOrZero(newPriceWholesale) > 0 && { priceWholesale: decimal(numberOrZero(newPriceWholesale)) }),
    });
  }
  return prices;
}

const DAY_MS = 86_400_000;

function expiryOf({ expiresAt, keepsOldExpiry }: ReceivedItem, shelfLifeDays: number | null): ProductChange {
  if (keepsOldExpiry) return {};
  const written = optionalInstant(expiresAt);
  if (written) return { expiresAt: written };
  return shelfLifeDays && shelfLifeDays > 0 ? { expiresAt: new Date(Date.now() + shelfLifeDays * DAY_MS) } : {};
}

/**
 * Takes goods out of the closed branch that received them, as far as it still has them. Returns the change that is left
 * for another branch.
 */
async function takeWhatIsLeft(work: Work, change: StockChange): Promise<number> {
  const { productId, branchId, delta } = change;
  const left = (await branchStockOf(work, branchId!, [productId])).get(productId) ?? 0;
  const taken = Math.min(Math.max(0, left), -delta);
  await changeProductStock(work, { ...change, delta: -taken });
  return delta + taken;
}

/**
 * Marks products for a new count if received pieces were taken out of an order again, and a count in between has found
 * some missing: they may be the same ones. `before` is the order before they were taken out.
 */
export async function doubtCounts(
  work: Work,
  before: Pick<StoredPurchaseOrder, 'receivedItems'>,
  { branchId, receivedItems }: Pick<StoredPurchaseOrder, 'branchId' | 'receivedItems'>,
): Promise<void> {
  const arrivals = receivedItems ?? [];
  const takenOut = arrivals.slice(before.receivedItems?.length ?? 0).filter(({ receivedQty }) => receivedQty < 0);
  for (const { productId, receivedAt } of takenOut) {
    const first = arrivals.find((line) => line.productId === productId && line.receivedQty > 0);
    const [from, to] = [first?.receivedAt, receivedAt].map((time) => optionalInstant(time)?.getTime());
    if (branchId && productId && from && to) await markForRecountIfShort(work, { productId, branchId }, from, to);
  }
}

/** The branch of an order, if it names one that still exists, else the default one (`resolveDefaultBranchId`). */
export async function branchOfOrder(req: RouteRequest, { branchId }: StoredPurchaseOrder): Promise<number | null> {
  const branch = branchId === null ? undefined : await findRow(req, branchesTable, branchId);
  return branch?.id ?? resolveDefaultBranchId(req);
}

/**
 * The total and payment status of an order after goods were received or taken out again. Empty for a bill, which has no
 * goods, and for a draft without lines, which costs what was paid.
 */
export function totalAfterReceipt(order: StoredPurchaseOrder): Partial<StoredPurchaseOrder> {
  if (order.expenseCategory || (order.items.length === 0 && !isCostFinal(order))) return {};
  const { total } = orderTotals(withParsedDiscount(order));
  const paid = Number(order.amountPaid);
  return { totalCost: String(total), ...(paid > 0 && { paymentStatus: nextPaymentStatus(total, paid) }) };
}

export const NOTHING_PENDING = {
  pendingReceiveItems: null,
  pendingReceiveByUserId: null,
  pendingReceiveByName: null,
  pendingReceiveAt: null,
  pendingReceiveNotes: null,
};
