import { and, asc, eq } from 'drizzle-orm';
import { departmentsTable as t, usersTable } from '../../database/schema/index.ts';
import { type Department, type DepartmentForm, MAX_DEPARTMENT_NAME } from '../../domain/attendance/departments.ts';
import { announceTable, belongsToAccount, deleteRow, findBySyncId, findRow, updateRow } from '../frame/changes.ts';
import { type FieldReader, knownChoice, readFields } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { pathId } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { changedName, readNewName, refuseTakenName, requireChanges } from './entryNames.ts';

/** Routes for departments, the groups of the staff. */
export const departments = Router();

const NOT_FOUND = 'Department not found';

departments.get('/', async (req, res) => {
  res.json<Department[]>(await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(asc(t.name)));
});

departments.post('/', requireRight('runTheStore'), async (req, res) => {
  const name = readNewName(req.body.name, MAX_DEPARTMENT_NAME);
  const { syncId } = req.body;
  await refuseTakenName(req, t, name, (await findBySyncId(req, t, syncId))?.id);
  res.status(201).json<Department>(await insertOrCorrect(req, t, syncId, { name }));
});

departments.put('/:id', requireRight('runTheStore'), async (req, res) => {
  const { id } = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  const changes = requireChanges(readFields(req.body, fields));
  await refuseTakenName(req, t, changes.name, id);
  announceTable(req, usersTable);
  res.json<Department>((await updateRow(req, t, id, changes))!);
});

departments.delete('/:id', requireRight('runTheStore'), async (req, res) => {
  const { id } = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  await clearDepartment(req, id);
  await deleteRow(req, t, id);
  res.json<{ deleted: true }>({ deleted: true });
});

const fields = {
  name: changedName(MAX_DEPARTMENT_NAME),
  isActive: knownChoice([true, false]),
} satisfies Record<keyof DepartmentForm, FieldReader>;

/**
 * Takes everybody out of a department that is being deleted. It queues no changes of these people, because such a
 * change could overwrite a new department that another device has given to one of them. The store server takes them out
 * itself when it receives the deletion.
 */
export async function clearDepartment(work: Work, id: number): Promise<void> {
  await work.silent
    .update(usersTable)
    .set({ departmentId: null })
    .where(and(belongsToAccount(work, usersTable), eq(usersTable.departmentId, id)));
  announceTable(work, usersTable);
}
