import { and, asc, eq, getTableColumns, inArray } from 'drizzle-orm';
import { productsTable as p, promotionsTable as t } from '../../database/schema/index.ts';
import type { Promotion } from '../../domain/catalog/promotions.ts';
import {
  belongsToAccount,
  deleteRow,
  findRow,
  loadParentSyncId,
  type SyncOptions,
  updateRow,
} from '../frame/changes.ts';
import { textsIn } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { readPromotionForm, refuseMissingValue } from './promotionForm.ts';

/** Routes for promotions: rules that lower prices or raise points automatically. */
export const promotions = Router();

promotions.get('/', async (req, res) => {
  res.json<Promotion[]>(await readPromotions(req));
});

promotions.post('/', requireRight('supervise'), async (req, res) => {
  const { productId = refuse(400, 'Choose a product.'), ...form } = await readPromotionForm(req, req.body);
  const discountValue = form.discountValue ?? refuseMissingValue();
  const rule = { ...form, productId, discountValue };
  const { id } = await insertOrCorrect(req, t, req.body.syncId, rule, promotionSync(req));
  res.status(201).json<Promotion>((await readPromotions(req, id))[0]!);
});

promotions.put('/:id', requireRight('supervise'), async (req, res) => {
  if (!(await findRow(req, t, req.params.id))) refuse(404, 'Not found');
  const { id } = (await updateRow(req, t, req.params.id, await readPromotionForm(req, req.body), promotionSync(req)))!;
  res.json<Promotion>((await readPromotions(req, id))[0]!);
});

promotions.delete('/:id', requireRight('supervise'), async (req, res) => {
  await deleteRow(req, t, req.params.id);
  res.status(204).end();
});

/** How a promotion is sent to other devices: with the sync id of its product. */
const promotionSync = (work: Work): SyncOptions<typeof t> => ({
  payload: async (row) => ({ ...row, productSyncId: await loadParentSyncId(work, p, row.productId) }),
});

/** Reads the promotions, the oldest first, or only the one with this id. */
async function readPromotions(work: Work, id?: number): Promise<Promotion[]> {
  const rows = await work.db
    .select({ ...getTableColumns(t), productName: p.name })
    .from(t)
    .leftJoin(p, and(eq(p.id, t.productId), belongsToAccount(work, p)))
    .where(and(belongsToAccount(work, t), id === undefined ? undefined : eq(t.id, id)))
    .orderBy(asc(t.createdAt), asc(t.id));
  const lists = new Map(rows.map((row) => [row.id, row.kind === 'single' ? [] : textsIn(row.bundleProductSyncIds)]));
  const products = await readNames(work, [...lists.values()].flat());
  return rows.map(({ syncId, orvekAccountId, updatedAt, ...row }) => {
    const listed = lists.get(row.id) ?? [];
    return {
      ...row,
      bundleProductSyncIds: listed.length > 0 ? listed : null,
      bundleProducts: listed.length > 0 ? listed.flatMap((name) => products.get(name) ?? []) : undefined,
      pointsMultiplier: numberIn(row.pointsMultiplier),
      discountValue: numberIn(row.discountValue),
      createdAt: row.createdAt.toISOString(),
    };
  });
}

async function readNames(work: Work, syncIds: string[]) {
  if (syncIds.length === 0) return new Map<string | null, { productId: number; name: string }>();
  const rows = await work.db
    .select({ syncId: p.syncId, productId: p.id, name: p.name })
    .from(p)
    .where(and(belongsToAccount(work, p), inArray(p.syncId, [...new Set(syncIds)])));
  return new Map(rows.map(({ syncId, ...product }) => [syncId, product]));
}

/** Reads a number from a text. Anything else becomes null, because it would otherwise become a price of zero. */
function numberIn(text: string): number | null {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : null;
}
