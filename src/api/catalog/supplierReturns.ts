import { and, desc, eq } from 'drizzle-orm';
import { productsTable as p, suppliersTable as s, supplierReturnsTable as t } from '../../database/schema/index.ts';
import type { FractionRule } from '../../domain/catalog/stockAdjustments.ts';
import {
  CLAIM_REASONS,
  CLAIM_SETTLEMENTS,
  CLAIM_TYPES,
  type ClaimSettlement,
  replacementStockRule,
  type SupplierReturn,
} from '../../domain/catalog/supplierReturns.ts';
import { belongsToAccount, findBySyncId, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { readHistory, withOlder } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { type Body, queryNumber, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { requestedStockBranchId } from './branchStock.ts';
import { adjustStock, readQuantity } from './stockAdjustments.ts';

/** Routes for claims: bad goods that suppliers replace or pay for. */
export const supplierReturns = Router();

const MOST = 200;

supplierReturns.get('/', requireRight('manageCatalog'), async (req, res) => {
  const status = knownChoice(['pending', ...CLAIM_SETTLEMENTS])(req.query.status);
  const supplierId = queryNumber(req, 'supplierId');
  const claims = req.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        status && eq(t.status, status),
        supplierId === undefined ? undefined : eq(t.supplierId, supplierId),
      ),
    )
    .orderBy(desc(t.createdAt), desc(t.id));
  // No limit, so that no pending claim is forgotten. Phones fetch old ones, too.
  if (status === 'pending') return res.json<SupplierReturn[]>(await claims);
  const history = await readHistory(req, res, {
    path: '/api/sync/supplier-returns',
    query: { status, supplierId: supplierId?.toString() },
    tz: timeZoneOf(req),
  });
  res.json<SupplierReturn[]>(withOlder(await claims.limit(MOST), history, 'createdAt').slice(0, MOST));
});

supplierReturns.post('/', requireRight('useTill'), async (req, res) => {
  const productId = Number(req.body.productId) || refuse(400, 'productId required');
  const found = await findRow(req, p, productId);
  const { syncId, quantity, type, reason, notes } = readClaim(req.body, found);
  const sent = await findBySyncId(req, t, syncId);
  if (sent) return res.status(201).json<SupplierReturn>(sent);
  const branchId = await requestedStockBranchId(req, req.body.branchId);
  const product = found ?? refuse(404, 'Product not found');
  const supplier = await findRow(req, s, product.supplierId ?? undefined);
  const label = type === 'bad_order' ? 'Bad Order' : 'Return to supplier';
  const adjustment = await adjustStock(
    req,
    product,
    branchId,
    { deltaQty: -quantity, reason: 'supplier_return', note: `${label}: ${reason}${notes ? ` — ${notes}` : ''}` },
    'supplier_return',
  );
  const value = quantity * Number(product.costPrice || 0);
  const claim = await insertRow(req, t, {
    syncId,
    productId,
    productSyncId: adjustment.productSyncId,
    branchId,
    productName: product.name,
    quantity,
    unitCost: product.costPrice,
    totalValue: Number.isFinite(value) ? value.toFixed(2) : null,
    supplierId: supplier?.id,
    supplierSyncId: supplier?.syncId,
    supplierName: supplier?.companyName,
    type,
    reason,
    notes,
    stockAdjustmentId: adjustment.id,
    createdBy: req.session.userId,
    createdByName: req.session.userName,
  });
  res.status(201).json<SupplierReturn>(claim);
});

function readClaim(body: Body, product: FractionRule | undefined) {
  const quantity = positiveQuantity(body, 'quantity', product);
  const type = chosen(CLAIM_TYPES, body.type) ?? refuse(400, `type must be one of: ${CLAIM_TYPES.join(', ')}`);
  const reason =
    chosen(CLAIM_REASONS, body.reason) ?? refuse(400, `reason must be one of: ${CLAIM_REASONS.join(', ')}`);
  const syncId = optionalText(body.syncId) ?? undefined;
  return { syncId, quantity, type, reason, notes: optionalText(body.notes) };
}

function positiveQuantity(body: Body, key: string, product: FractionRule | undefined): number {
  const quantity = isNumeric(body[key]) ? (readQuantity(body[key], product) ?? 0) : 0;
  if (quantity > 0) return quantity;
  return refuse(400, `${key} must be a positive ${product?.allowFraction ? 'number' : 'integer'}`);
}

const chosen = <const T>(choices: readonly T[], value: unknown) => knownChoice(choices)(optionalText(value));

supplierReturns.post('/:id/settle', requireRight('manageCatalog'), async (req, res) => {
  if (Number.isNaN(Number.parseInt(req.params.id ?? '', 10))) refuse(400, 'Invalid id');
  const action =
    chosen(CLAIM_SETTLEMENTS, req.body.action) ?? refuse(400, `action must be one of: ${CLAIM_SETTLEMENTS.join(', ')}`);
  const claim = (await findRow(req, t, req.params.id)) ?? refuse(404, 'Supplier return not found');
  if (claim.status !== 'pending') refuse(409, `Claim is already ${claim.status}; cannot re-settle.`);
  const settled = await updateRow(req, t, claim.id, {
    status: action,
    ...(await settle(req, claim, action)),
    settlementNotes: optionalText(req.body.notes),
    settledAt: new Date(),
    settledBy: req.session.userId,
    settledByName: req.session.userName,
  });
  res.json<SupplierReturn>(settled!);
});

async function settle(req: RouteRequest, claim: typeof t.$inferSelect, action: ClaimSettlement) {
  if (action === 'written_off') return {};
  if (action === 'refunded') {
    const { refundAmount } = req.body;
    const amount = isNumeric(refundAmount) ? Number(refundAmount) : 0;
    return { refundAmount: amount > 0 ? amount.toFixed(2) : refuse(400, 'refundAmount must be a positive number') };
  }
  const product = await findRow(req, p, claim.productId);
  const quantity = positiveQuantity(req.body, 'replacedQty', replacementStockRule(claim, product));
  if (product) {
    const note = `Supplier replacement for return #${claim.id}`;
    // If two devices settle the claim separately, both use this id, and the goods are added once.
    const syncId = `${claim.syncId} replaced`;
    const movement = { syncId, deltaQty: quantity, reason: 'correction', note } as const;
    await adjustStock(req, product, claim.branchId, movement, 'return_replacement');
  }
  return { replacedQty: quantity };
}
