import { type Department, type DepartmentForm, MAX_DEPARTMENT_NAME } from '../../../domain/attendance/departments.ts';
import { refresh } from '../../shell/queries.ts';
import { type Column, Field, FormDialog, Input, latestOf, useDraft } from '../../ui/index.ts';
import { createDepartment, deleteDepartment, updateDepartment, useDepartments } from '../api.ts';
import { EditableList, statusColumn } from './editableList.tsx';
import { InstantCheckbox } from './instantCheckbox.tsx';

export function DepartmentsManager() {
  return (
    <EditableList
      title="Departments"
      explanation="Organize staff into org units (e.g. Grocery, Warehouse, HR). Assign to staff in the Users editor."
      act="+ Add Department"
      query={useDepartments()}
      resource="departments"
      columns={COLUMNS}
      empty="No departments yet."
      deletion={({ name }) => [`Delete department "${name}"?`, 'Staff assigned to it will have it cleared.']}
      onDelete={deleteDepartment}
    >
      {(department, close) => <DepartmentDialog department={department} onClose={close} />}
    </EditableList>
  );
}

const COLUMNS: readonly Column<Department>[] = [
  {
    name: 'Name',
    width: 'minmax(8rem, 1fr)',
    names: true,
    className: 'self-center font-semibold',
    cell: ({ name }) => name,
  },
  statusColumn,
];

function DepartmentDialog({ department, onClose }: { department: Department | undefined; onClose: () => void }) {
  const latest = latestOf(department, useDepartments().data);
  const draft = useDraft(fieldsOf(latest));
  const { name } = draft.values;

  async function save(syncId: string) {
    await (department
      ? updateDepartment(department.id, draft.changesOf(formOf))
      : createDepartment({ ...formOf(draft.values), syncId }));
    await refresh('departments');
  }

  return (
    <FormDialog
      title={department ? `Edit Department — ${department.name}` : 'Add Department'}
      act={department ? 'Save' : 'Create'}
      obstacle={!name.trim() && 'Name is required'}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Name" required>
          <Input
            placeholder="e.g. Grocery, Warehouse Ops, HR"
            maxLength={MAX_DEPARTMENT_NAME}
            value={name}
            onChange={(name) => draft.set({ name })}
          />
        </Field>
        {latest && (
          <InstantCheckbox
            checked={latest.isActive}
            resource="departments"
            onChange={(isActive) => updateDepartment(latest.id, { isActive })}
          >
            {() => 'Active'}
          </InstantCheckbox>
        )}
      </div>
    </FormDialog>
  );
}

const fieldsOf = (department?: Department) => ({ name: department?.name ?? '' });
const formOf = ({ name }: ReturnType<typeof fieldsOf>): DepartmentForm => ({ name: name.trim() });
