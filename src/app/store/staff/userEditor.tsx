import { useMemo, useState } from 'react';
import type { StaffUser } from '../../../domain/store/staff.ts';
import {
  EMPTY_USER_FORM,
  type UserForm,
  userFormError,
  userFormOf,
  userPayload,
} from '../../../domain/store/userForm.ts';
import { refresh } from '../../shell/queries.ts';
import { FormDialog, intoSight, latestOf, Notice, unfinishedForms, useFormDraft } from '../../ui/index.ts';
import { createUser, listAllStaff, updateUser } from '../api.ts';
import { FlexibleHoursFields } from './flexibleHoursFields.tsx';
import { PayFields, PersonalDetails, PlaceAndAccess, RoleLegend, ScheduleType, SignInFields } from './userParts.tsx';
import { UserPayAdjustmentsEditor } from './userPayAdjustmentsEditor.tsx';
import { UserSchedulesEditor } from './userSchedulesEditor.tsx';

const unfinished = unfinishedForms<UserForm>();

/**
 * The editor for a staff member. After adding a new one it stays open, because schedules and pay adjustments need a
 * saved person.
 */
export function UserEditor({
  opened,
  staff,
  onClose,
}: {
  /** The person to edit, as they were when the editor opened. */
  opened?: StaffUser;
  staff: readonly StaffUser[];
  onClose: () => void;
}) {
  const [created, setCreated] = useState<{ id: number; name: string }>();
  const user = staff.find(({ id }) => id === (created ?? opened)?.id) ?? opened;
  const saved = useMemo(() => (user ? userFormOf(user) : EMPTY_USER_FORM), [user]);
  const draft = useFormDraft(unfinished, user?.id, saved, 'password');
  const { values: form, set: change } = draft;
  const part = { form, change };
  const isMainAdmin = user?.isMainAdmin ?? false;

  async function save(syncId: string) {
    if (user) {
      const changes = draft.changesOf(userPayload, userFormOf(latestOf(user, await listAllStaff())));
      // The server reads the day on which somebody left only together with the status.
      if (changes.terminatedAt !== undefined) changes.employmentStatus = form.employmentStatus;
      await updateUser(user.id, changes);
      await refresh('users', 'attendance');
      return true;
    }
    const { id, fullName, username } = await createUser({ ...userPayload(form), syncId });
    await refresh('users', 'attendance');
    setCreated({ id, name: fullName || username || 'Staff' });
    draft.forget();
    return false;
  }

  return (
    <FormDialog
      className="max-w-4xl! phone:max-w-none!"
      title={user ? 'Edit User' : 'Add User'}
      note={user && `${user.fullName} · ${user.username}`}
      act={user ? 'Update' : 'Create'}
      size="large"
      obstacle={userFormError(form, !user)}
      byEnter
      draft={draft}
      save={save}
      onClose={onClose}
    >
      {created && <Created name={created.name} />}
      <div>
        <SignInFields {...part} isNew={!user} isMainAdmin={isMainAdmin} />
        <PersonalDetails {...part} />
        <PlaceAndAccess {...part} isMainAdmin={isMainAdmin} onClose={onClose} />
        <ScheduleType {...part}>
          {form.isFlexibleHours ? <FlexibleHoursFields {...part} /> : user && <UserSchedulesEditor user={user} />}
          {user && <UserPayAdjustmentsEditor userId={user.id} />}
        </ScheduleType>
        <PayFields {...part} user={user} />
        <RoleLegend />
      </div>
    </FormDialog>
  );
}

/** The message after adding a person. It scrolls into view, because the button is at the other end of the form. */
function Created({ name }: { name: string }) {
  return (
    <Notice ref={intoSight} tone="Good" role="status" className="mb-4 block!">
      <b className="font-semibold">Staff “{name}” created.</b> Scroll down to Schedules (Slots 1–5) to add their shifts,
      or close this dialog if there's nothing else to set.
    </Notice>
  );
}
