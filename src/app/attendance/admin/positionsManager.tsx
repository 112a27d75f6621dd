/*
 * Lets an administrator list, add, edit and delete job positions, and switch till access for each
 * one. The list and the dialog read the same cached positions through `usePositions`, and every
 * write goes through the attendance API. A row's checkbox saves at once, while the dialog collects
 * its edits in a draft and writes them when saved. After a successful save the dialog refreshes
 * the `positions` query, so the list shows what the server stored. Default positions can't be
 * deleted, and only their till access can be changed.
 */
import {
  ACCESS_LEVELS,
  type AccessLevel,
  MAX_POSITION_NAME,
  type Position,
} from '../../../domain/attendance/positions.ts';
import { ROLE_ACCESS } from '../../../domain/people.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Badge,
  Checkbox,
  type Column,
  Field,
  FormDialog,
  Input,
  latestOf,
  Notice,
  Select,
  type Tone,
  useDraft,
} from '../../ui/index.ts';
import { createPosition, deletePosition, updatePosition, usePositions } from '../api.ts';
import { EditableList, statusColumn } from './editableList.tsx';
import { InstantCheckbox } from './instantCheckbox.tsx';

/**
 * `EditableList` draws the list and decides when the dialog is open; this component supplies the
 * query, the columns and the delete call. The child function gets `undefined` instead of a
 * position when one is being added, and `PositionDialog` relies on that to choose between creating
 * and updating. `COLUMNS` is declared further down, which works because it is read when the
 * component renders, not while the module loads.
 */
export function PositionsManager() {
  return (
    <EditableList
      title="Positions"
      explanation="Custom job titles + per-position till-access control. Assign to staff in the Users editor."
      act="+ Add Position"
      query={usePositions()}
      resource="positions"
      columns={COLUMNS}
      empty="Loading positions…"
      canDelete={({ isDefault }) => !isDefault}
      deletion={({ name }) => [`Delete position "${name}"?`, 'Users assigned this position will have it cleared.']}
      onDelete={deletePosition}
    >
      {(position, close) => <PositionDialog position={position} onClose={close} />}
    </EditableList>
  );
}

/**
 * Keyed by `AccessLevel`, so a level added to the domain type fails the type check until it gets a
 * tone here and a description in `LEVEL_CHOICES`.
 */
const LEVEL_TONES: Record<AccessLevel, Tone> = {
  admin: 'Amber',
  manager: 'Good',
  multibranch: 'Neutral',
  cashier: 'Neutral',
  staff: 'Neutral',
};

const COLUMNS: readonly Column<Position>[] = [
  {
    name: 'Name',
    width: 'minmax(8rem, 1fr)',
    names: true,
    className: 'self-center font-semibold',
    // The badge under the name is hidden in the wide layout, where the Access Level column already
    // carries it.
    cell: (position) => (
      <>
        {position.name}
        <span className="block wide:hidden">
          <Level position={position} />
        </span>
      </>
    ),
  },
  { name: 'Access Level', width: '8rem', cell: (position) => <Level position={position} /> },
  { name: 'Till Access', width: '8rem', phone: 'amount', cell: (position) => <TillAccess position={position} /> },
  { name: 'Type', width: '6rem', className: 'text-ink-2', cell: ({ isDefault }) => (isDefault ? 'default' : 'custom') },
  statusColumn,
];

function Level({ position: { accessLevel } }: { position: Position }) {
  return <Badge tone={LEVEL_TONES[accessLevel]}>{accessLevel}</Badge>;
}

/** Allows a position to sell, or forbids it, without a save button. */
function TillAccess({ position: { id, name, canSell } }: { position: Position }) {
  // The request holds the single field `canSell`, so a name or level edited elsewhere is not
  // overwritten by this toggle. The label follows the value that `InstantCheckbox` passes to its
  // child, not the `canSell` of the row.
  return (
    <InstantCheckbox
      title={`Allow the ${name} position to sell`}
      checked={canSell}
      resource="positions"
      onChange={(canSell) => updatePosition(id, { canSell })}
    >
      {(canSell) => <span className="phone:sr-only">{canSell ? 'Can sell' : 'Blocked'}</span>}
    </InstantCheckbox>
  );
}

const LEVEL_CHOICES: Record<AccessLevel, string> = {
  admin: 'Admin — full access including users + settings',
  manager: 'Manager — day-to-day operations, no Dashboard/Books/Settings',
  multibranch: 'Multi-Branch Manager — Dashboard, Books & Attendance only, scoped to assigned branches',
  cashier: 'Cashier — sell + own reports',
  staff: 'Staff — no till access by default',
};

function PositionDialog({ position, onClose }: { position: Position | undefined; onClose: () => void }) {
  // The draft starts from what `latestOf` finds for the clicked row in the cached list. For a new
  // position there is no row, and `fieldsOf` fills in its defaults.
  const draft = useDraft(fieldsOf(latestOf(position, usePositions().data)));
  const { name, accessLevel, canSell } = draft.values;
  // Locks the name and level inputs only. The till access checkbox stays usable, and a new
  // position is never treated as a default one.
  const isDefault = position?.isDefault ?? false;

  // An edit sends only the changed fields; a new position sends all of them plus the `syncId`
  // handed in by `FormDialog`. If the request fails, the `await` throws, so the refresh is skipped
  // and the error reaches `FormDialog`.
  async function save(syncId: string) {
    await (position
      ? updatePosition(position.id, draft.changesOf(formOf))
      : createPosition({ ...formOf(draft.values), syncId }));
    await refresh('positions');
  }

  // `obstacle` is either a message or `false`. A name of three spaces trims to an empty string and
  // gives "Name is required".
  return (
    <FormDialog
      className="max-w-2xl! phone:max-w-none!"
      title={position ? `Edit Position — ${position.name}` : 'Add Position'}
      act={position ? 'Save' : 'Create'}
      obstacle={!name.trim() && 'Name is required'}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        {isDefault && (
          <Notice className="block!">
            This is a <b className="font-semibold">default position</b> — name and access level are locked, but you can
            still toggle <b className="font-semibold">Till Access</b>.
          </Notice>
        )}
        <Field label="Name" required>
          <Input
            placeholder="e.g. Inventory Clerk, Bagger, Delivery Boy"
            maxLength={MAX_POSITION_NAME}
            disabled={isDefault}
            value={name}
            onChange={(name) => draft.set({ name })}
          />
        </Field>
        <Field
          label="Access Level"
          hint="Drives what API endpoints this position's holders can hit. Mirrored into the user's Role on assignment."
        >
          <Select
            disabled={isDefault}
            options={ACCESS_LEVELS.map((level) => ({ value: level, label: LEVEL_CHOICES[level] }))}
            value={accessLevel}
            onChange={(accessLevel) => draft.set({ accessLevel })}
          />
        </Field>
        <dl className="space-y-1.5 rounded-md bg-surface-2 px-4 py-3 text-xs text-ink-2">
          {Object.values(ROLE_ACCESS).map(({ label, summary }) => (
            <div key={label}>
              <dt className="inline font-semibold">{label}:</dt> <dd className="inline">{summary}</dd>
            </div>
          ))}
        </dl>
        <div>
          <Checkbox checked={canSell} onChange={(canSell) => draft.set({ canSell })}>
            Allow till access (can ring sales on the Sell page)
          </Checkbox>
          <p className="mt-1.5 text-sm text-ink-3">
            When off, users with this position can sign in but the Sell page is hidden from their nav and blocked if
            deep-linked. Useful for inventory-only / stockroom personnel.
          </p>
        </div>
      </div>
    </FormDialog>
  );
}

/**
 * A new position starts with the `staff` level and without till access, so selling has to be
 * granted on purpose.
 */
const fieldsOf = (position?: Position) => ({
  name: position?.name ?? '',
  accessLevel: position?.accessLevel ?? 'staff',
  canSell: position?.canSell ?? false,
});
/**
 * Trims the name on its way to the server, not while typing, so a space between two words can
 * still be entered. " Bagger " is sent as "Bagger".
 */
const formOf = (fields: ReturnType<typeof fieldsOf>) => ({ ...fields, name: fields.name.trim() });
