/*
 * Runs the dialog that closes somebody else's open register, either with a count and the cashier's
 * password or as an override with a reason. The outer component loads the register and mounts the
 * form once it is there. The form combines three sources: a draft of typed values, a supervisor's
 * signature and the count state from useTakeoverCount. Saving goes through finish, which may first
 * ask about a missing cash count, and then close, which sends the request for the chosen mode.
 * After success the register data is refreshed, the draft is dropped and the caller is told, in
 * that order.
 */
import { useState } from 'react';
import { longAgo } from '../../../domain/dates.ts';
import { may, type Supervisor } from '../../../domain/people.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import type { DrawerCount } from '../../../domain/register/tally.ts';
import { getDeviceId } from '../../shell/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { type SupervisorApproval, SupervisorBox, useSignature } from '../../shell/supervisorApproval.tsx';
import { useDevice } from '../../store/api.ts';
import {
  Button,
  cx,
  Dialog,
  EmojiText,
  Field,
  FormDialog,
  Loaded,
  look,
  Notice,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { overrideCloseCashFund, takeoverCloseCashFund, useCashFund } from '../api.ts';
import { closeIfUnchanged, isClosedAfterAll } from './closeRegister.ts';
import { CloseUncounted } from './closeUncounted.tsx';
import { beginCount } from './denominationCount.tsx';
import { AuthorizedBy } from './sections.tsx';
import { TakeoverCount, useTakeoverCount } from './takeoverCount.tsx';

/**
 * The normal mode needs the count and the cashier's password. The override mode needs a reason
 * instead. Both need a supervisor.
 */
type Mode = 'normal' | 'override';

interface TakeoverProps {
  fundId: number;
  /** Use "override" if the cashier is known to be away. */
  defaultMode?: Mode;
  /** Called if the person cancels. */
  onClose: () => void;
  /**
   * Called after the close went through, the register data was refreshed and the draft was
   * forgotten.
   */
  onSuccess: () => void;
}

/** Closes a register that was left open, with the cashier (counted and signed) or without them. */
export default function TakeoverCloseDialog(props: TakeoverProps) {
  const { fundId, onClose } = props;
  const register = useCashFund(fundId);
  // The form is a separate component, so its hooks start with a loaded register. Until then, the
  // dialog below shows the loading text or the error and offers only Cancel.
  if (register.data) return <Takeover register={register.data} {...props} />;
  return (
    <Dialog
      title="Take Over Terminal — Close register"
      onClose={onClose}
      foot={<Button onClick={onClose}>Cancel</Button>}
    >
      <Loaded query={register} failed="Could not load register info." loading={<p>Loading register…</p>}>
        {() => null}
      </Loaded>
    </Dialog>
  );
}

function Takeover({ register, defaultMode = 'normal', onClose, onSuccess }: TakeoverProps & { register: CashFund }) {
  const { id, userId, userName } = register;
  // The default mode sets just the starting choice. Changing the prop later has no effect on an
  // open form.
  const [mode, setMode] = useState(defaultMode);
  // The draft belongs to this register's id and holds the reason and the counts together, so
  // switching between the modes loses neither.
  const typed = useFormDraft(unfinished, id, nothingTyped);
  const { reason } = typed.values;
  // The refusal check gets the cashier's id, because whether a supervisor may sign depends on
  // whose register it is.
  const approval = useSignature({
    refusalOf: (found) => signatureRefusal(found, userId),
    failed: 'Invalid username or password.',
  });
  const [isClosing, setIsClosing] = useState(false);
  const [isAsking, setIsAsking] = useState(false);
  // The hook runs in both modes, as React requires, and so keeps the cashier's password while the
  // override is shown. The second argument tells it whether its figures are needed yet.
  const count = useTakeoverCount(register, mode === 'normal', typed);
  // The problem of the chosen mode is named first and the missing supervisor last. A reason made
  // of spaces counts as empty.
  const obstacle =
    (mode === 'override' ? !reason.trim() && 'Enter the reason.' : count.obstacle) ||
    (!approval.supervisor && 'A supervisor has to sign first.');

  // An override, or a close with its cash count filled in, goes straight on. Otherwise this opens
  // the question about the missing count and returns false without sending anything. Confirming
  // there calls close directly, so it doesn't pass through this check again.
  function finish() {
    if (mode === 'override' || !count.isUncounted) return close();
    beginCount();
    setIsAsking(true);
    return false;
  }

  async function close() {
    const { supervisor, password: supervisorPassword } = approval;
    // The confirmation dialog can also start the close, so the signature is checked here and not
    // just through the obstacle.
    if (!supervisor) return false;
    const signed = { supervisorUsername: supervisor.username, supervisorPassword };
    setIsClosing(true);
    try {
      if (mode === 'override') {
        // A request can fail on the way back although the server has closed the register. If the
        // check finds it closed after all, the error is dropped and the steps after success
        // follow. Otherwise the error is thrown on.
        await overrideCloseCashFund(id, { ...signed, reason }).catch(async (error) => {
          if (!(await isClosedAfterAll(id, null, error))) throw error;
        });
      } else {
        // The shift is taken out because it is only needed for the comparison. What remains (the
        // cashier's password, the amounts, the snapshot and the report) is spread into the
        // request.
        const { shift, ...counted } = count.result(supervisor);
        // The request is sent from the callback, so it carries the state that closeIfUnchanged
        // hands over along with the counted figures.
        await closeIfUnchanged(shift, counted.closeAmount, (state) =>
          takeoverCloseCashFund(id, { ...signed, ...counted, state }),
        );
      }
    } finally {
      // This runs after a failure too, so the fields can be used again for another try. The error
      // itself continues, which skips the steps below and leaves the draft in place.
      setIsClosing(false);
    }
    // The refresh is awaited, so the caller's success handler runs after it and not beside it.
    await refresh('cashFund');
    typed.forget();
    onSuccess();
    return false;
  }

  // The fieldset disables the controls inside it while a close is running. The question about the
  // missing count sits outside it and needs the tally for the expected cash.
  return (
    <FormDialog
      className="max-w-4xl! phone:max-w-none!"
      title={`Take Over Terminal — Close ${userName}`}
      kind="danger"
      size="large"
      act={mode === 'override' ? 'Override close' : 'Close register'}
      doing={mode === 'override' ? 'Overriding…' : 'Closing…'}
      obstacle={obstacle}
      draft={typed}
      save={finish}
      onClose={onClose}
    >
      <fieldset disabled={isClosing}>
        {register.deviceId && register.deviceId !== getDeviceId() && <AwayPhone deviceId={register.deviceId} />}
        <Modes chosen={mode} onChange={setMode} />
        {mode === 'override' ? (
          <OverrideReason userName={userName} reason={reason} onChange={(reason) => typed.set({ reason })} />
        ) : (
          <TakeoverCount register={register} count={count} />
        )}
        <div className="mt-5">
          <TakeoverSignature approval={approval} register={register} />
        </div>
      </fieldset>
      {isAsking && count.tally && (
        <CloseUncounted expectedCash={count.tally.expectedCash} onConfirm={close} onClose={() => setIsAsking(false)} />
      )}
    </FormDialog>
  );
}

/** A phone that was not seen for this long counts as away. The server notes its visits about once a minute. */
const AWAY_MS = 2 * 60_000;

/** Warns that a phone is offline: its unsent sales are missing in the figures of this close. */
function AwayPhone({ deviceId }: { deviceId: string }) {
  const { data: device } = useDevice(deviceId);
  // Nothing is shown while the device is loading or if it isn't a phone. A phone seen 90 seconds
  // ago passes as connected, and one seen 3 minutes ago brings up the warning. The age is worked
  // out at render time, with no timer to update it.
  if (device?.platform !== 'mobile' || Date.now() - Date.parse(device.lastSeenAt) < AWAY_MS) return null;
  return (
    <Notice tone="Amber" className="mb-4">
      {`This register is on a phone that last connected ${longAgo(device.lastSeenAt)}. Anything recorded on it after that is not included in this close.`}
    </Notice>
  );
}

interface Typed extends DrawerCount {
  reason: string;
}
const nothingTyped: Typed = { reason: '', denomCounts: {}, ewalletActuals: {} };
/**
 * Created once for the module and not per dialog, so opening the form again uses the same store of
 * drafts.
 */
const unfinished = unfinishedForms<Typed>();

/**
 * Returns the reason to refuse a signature, or undefined to accept it. The role is checked first.
 * Cashiers can't approve the take-over of their own register unless their role may sign alone.
 */
function signatureRefusal({ id, role }: Supervisor, cashierId: number): string | undefined {
  if (!may(role, 'supervise')) return 'Supervisor must be an admin or manager.';
  if (id === cashierId && !may(role, 'signAlone'))
    return 'Supervisor must be a different user than the original cashier.';
}

function Modes({ chosen, onChange }: { chosen: Mode; onChange: (mode: Mode) => void }) {
  return (
    <div className="mb-5 grid grid-cols-2 gap-2">
      {modes.map(([mode, label, hint]) => (
        <button
          key={mode}
          type="button"
          aria-pressed={mode === chosen}
          className={cx(look.button, look.choice, 'h-auto! flex-col gap-0! px-2 py-2.5 text-sm whitespace-normal!')}
          onClick={() => onChange(mode)}
        >
          {label}
          <span className="text-xs font-normal">{hint}</span>
        </button>
      ))}
    </div>
  );
}

/**
 * The const assertion keeps the first entry of each row as a literal mode, so it can be passed to
 * onChange without a cast.
 */
const modes = [
  ['normal', 'Cashier is present', 'Full count + both signatures'],
  ['override', 'Cashier unavailable', 'Supervisor override, reason required'],
] as const;

function OverrideReason({
  userName,
  reason,
  onChange,
}: {
  userName: string;
  reason: string;
  onChange: (reason: string) => void;
}) {
  return (
    <>
      <Notice tone="Amber">
        <div>
          <b className="font-semibold">
            <EmojiText>⚠ Override close — no cash count</EmojiText>
          </b>
          <p className="mt-1">
            Use this only when {userName} is genuinely unavailable (sick, walked out, unreachable) and the till cannot
            wait. A supervisor closes the register without counting the drawer; a separate reconciliation is required
            later. The action is logged and your reason is recorded in the closing report.
          </p>
        </div>
      </Notice>
      <Field className="mt-5" label="Reason (required)" hint="This text is permanently logged.">
        <TextArea
          value={reason}
          placeholder="e.g. Cashier walked out at 3pm and refused to return. Till needed for evening shift."
          onChange={onChange}
        />
      </Field>
    </>
  );
}

function TakeoverSignature({ approval, register }: { approval: SupervisorApproval; register: CashFund }) {
  const { user } = useAuth();
  const { supervisor } = approval;
  // This affects the wording alone and looks at the signed-in user. Whether a signature counts is
  // decided by signatureRefusal, which looks at the person whose credentials were entered.
  const signsForSelf = user?.id === register.userId && may(user.role, 'signAlone');
  const who = signsForSelf ? 'An admin or a manager' : `An admin or a different manager (not ${register.userName})`;
  // Once somebody has signed, their name replaces the request for credentials, with the username
  // standing in for an empty full name. The link beside it calls the approval's forget.
  return (
    <SupervisorBox
      title={`🔐 Supervisor Authorization ${supervisor ? '✓ Confirmed' : 'Required'}`}
      approval={approval}
      approved={
        supervisor && (
          <div className="flex flex-wrap items-center gap-3">
            <AuthorizedBy name={supervisor.fullName || supervisor.username} role={supervisor.role} />
            <Button kind="link" onClick={approval.forget}>
              change
            </Button>
          </div>
        )
      }
    >
      {who} must enter their credentials to approve this take-over close.
    </SupervisorBox>
  );
}
