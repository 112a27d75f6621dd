import { type departmentsTable, positionsTable } from '../../database/schema/index.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { optionalText } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

// Checks that positions, departments and holidays share.

/** Reads the name of a new position, department or holiday. */
export function readNewName(value: unknown, longest: number): string {
  const name = optionalText(value) ?? refuse(400, 'name is required');
  return name.length > longest ? refuse(400, `name too long (max ${longest})`) : name;
}

/** Reads a changed name. A value that is not a text changes nothing. */
export const changedName = (longest: number) => (value: unknown) => {
  if (typeof value !== 'string') return undefined;
  const name = value.trim() || refuse(400, 'name required');
  return name.length > longest ? refuse(400, 'name too long') : name;
};

/** Returns the changes of an edit, and refuses an edit without any. */
export function requireChanges<T extends object>(changes: T): T {
  return Object.keys(changes).length > 0 ? changes : refuse(400, 'Nothing to update');
}

/** Refuses a name that another position or department already has, whatever its letter case. */
export async function refuseTakenName(
  work: Work,
  t: typeof positionsTable | typeof departmentsTable,
  name: string | undefined,
  id?: number,
): Promise<void> {
  const entries = await work.db.select({ id: t.id, name: t.name }).from(t).where(belongsToAccount(work, t));
  if (entries.some((entry) => entry.id !== id && entry.name.toLowerCase() === name?.toLowerCase())) {
    refuse(409, `A ${t === positionsTable ? 'position' : 'department'} with this name already exists.`);
  }
}
