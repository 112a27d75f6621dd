import { and, asc, eq, isNull, sql } from 'drizzle-orm';
import { positionsTable as t, usersTable } from '../../database/schema/index.ts';
import {
  ACCESS_LEVELS,
  DEFAULT_POSITIONS,
  MAX_POSITION_NAME,
  type Position,
  type PositionForm,
} from '../../domain/attendance/positions.ts';
import {
  announceTable,
  belongsToAccount,
  deleteRow,
  findBySyncId,
  findRow,
  insertRows,
  updateRow,
} from '../frame/changes.ts';
import { type FieldReader, isTrue, knownChoice, oneOf, readFields } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { pathId } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { changedName, readNewName, refuseTakenName, requireChanges } from './entryNames.ts';

/** Routes for positions: job titles, and what they allow. */
export const positions = Router();

const NOT_FOUND = 'Position not found';

positions.get('/', async (req, res) => {
  await ensureDefaultPositions(req);
  res.json<Position[]>(
    await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(asc(t.isDefault), asc(t.name)),
  );
});

positions.post('/', requireRight('runTheStore'), async (req, res) => {
  const { name, accessLevel = 'staff', canSell, syncId } = req.body;
  const position = {
    name: readNewName(name, MAX_POSITION_NAME),
    accessLevel: readAccessLevel(String(accessLevel).trim(), 'accessLevel'),
    canSell: isTrue(canSell),
  };
  await refuseTakenName(req, t, position.name, (await findBySyncId(req, t, syncId))?.id);
  res.status(201).json<Position>(await insertOrCorrect(req, t, syncId, position));
});

positions.put('/:id', requireRight('runTheStore'), async (req, res) => {
  const { id, isDefault } = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  const changes = requireChanges({
    ...(!isDefault && readFields(req.body, titleFields)),
    ...readFields(req.body, flags),
  });
  await refuseTakenName(req, t, changes.name, id);
  res.json<Position>((await updateRow(req, t, id, changes))!);
});

positions.delete('/:id', requireRight('runTheStore'), async (req, res) => {
  const { id, isDefault } = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  if (isDefault) refuse(403, 'Default positions cannot be deleted.');
  await deleteRow(req, t, id);
  announceTable(req, usersTable);
  res.json<{ deleted: true }>({ deleted: true });
});

const readAccessLevel = oneOf(...ACCESS_LEVELS);

/** These fields of a default position can't be changed. */
const titleFields = {
  name: changedName(MAX_POSITION_NAME),
  accessLevel: (value: unknown, key: string) => (typeof value === 'string' ? readAccessLevel(value, key) : undefined),
};
const flags = { canSell: knownChoice([true, false]), isActive: knownChoice([true, false]) } satisfies Record<
  Exclude<keyof PositionForm, keyof typeof titleFields>,
  FieldReader
>;

/**
 * Adds missing default positions. People without a position get the default one whose name is their role. A phone does
 * not send this as a change of the person, because it could overwrite a position that another device has given to them.
 * Each device does it itself, with the same result.
 */
async function ensureDefaultPositions(work: Work): Promise<void> {
  if ((await missingDefaults(work)).length === 0 && (await staffWithoutPosition(work)).length === 0) return;
  await work.transaction(async (alone) => {
    const missing = await missingDefaults(alone);
    await insertRows(
      alone,
      t,
      missing.map((position) => ({ ...position, isDefault: true })),
    );
    for (const { id, positionId } of await staffWithoutPosition(alone)) {
      await alone.silent.update(usersTable).set({ positionId }).where(eq(usersTable.id, id));
    }
    announceTable(alone, usersTable);
  });
}

/**
 * The default positions that don't exist yet. A position that the shop has made with the same name takes the place of
 * the default.
 */
async function missingDefaults(work: Work) {
  const stored = await work.db.select({ name: t.name }).from(t).where(belongsToAccount(work, t));
  const names = new Set(stored.map(({ name }) => name.toLowerCase()));
  return DEFAULT_POSITIONS.filter(({ name }) => !names.has(name.toLowerCase()));
}

/** People without a position whose role is the name of a default position, with that position. */
function staffWithoutPosition(work: Work) {
  return work.db
    .select({ id: usersTable.id, positionId: t.id })
    .from(usersTable)
    .innerJoin(t, and(belongsToAccount(work, t), t.isDefault, sql`lower(${t.name}) = ${usersTable.role}`))
    .where(and(belongsToAccount(work, usersTable), isNull(usersTable.positionId)));
}
