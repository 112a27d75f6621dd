import { useEffect, useMemo, useRef, useState } from 'react';
import { formatOpenTime } from '../../../domain/dates.ts';
import { formatMoney, formatPlusMinus } from '../../../domain/money.ts';
import { approvalRefusal, may, nameInitials, type Role, type Supervisor } from '../../../domain/people.ts';
import { closingSnapshot, type RegisterClose } from '../../../domain/register/closingSnapshot.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { compareCount, type DrawerCount, isCashCountMissing, tallyRegister } from '../../../domain/register/tally.ts';
import { GivenUpSales } from '../../sales/terminal/storedAnywayNote.tsx';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { SupervisorBox, useSignature } from '../../shell/supervisorApproval.tsx';
import { useSettings } from '../../store/api.ts';
import {
  Badge,
  Button,
  cx,
  Dialog,
  Notice,
  NotLoaded,
  Result,
  refusalMessage,
  toast,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { AddExpenseForm } from '../entries/expense.tsx';
import { forgetOwnFund, useRegisterGate } from '../gate.ts';
import { type FullShift, readShift, useShift } from '../shift.ts';
import { endShift } from './closeRegister.ts';
import { CloseUncounted } from './closeUncounted.tsx';
import { ClosingStatement } from './closingStatement.tsx';
import { beginCount, DenominationCount } from './denominationCount.tsx';
import { EwalletConfirmation } from './ewalletConfirmation.tsx';
import { NotStored } from './notStored.tsx';
import { lacksZReading, printXReading, storeAndPrintZReading, takeZReading, UnstoredReading } from './readings.ts';
import { AuthorizedBy, RecordedEntries, Section, varianceTone, varianceWords } from './sections.tsx';
import { SessionSummary } from './sessionSummary.tsx';

/** The dialog that closes a register: its figures, the count, and the signature. */
export default function CloseRegisterDialog({ onClose }: { onClose: () => void }) {
  const { ownFund, isLoading } = useRegisterGate();
  /**
   * The register that is being closed. It is kept here, because `ownFund` may become null before the response to the
   * close arrives.
   */
  const [closing, setClosing] = useState<CashFund>();
  const { shift, isKnown, isFresh, error, readAgain } = useShift(closing ?? ownFund);
  if (shift) {
    return <CloseForm {...{ shift, isKnown, isFresh, readAgain, onClose }} failure={error} onClosing={setClosing} />;
  }
  return isLoading ? null : <ClosedElsewhere onClose={onClose} />;
}

function ClosedElsewhere({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      title="This register is closed"
      note="It was closed on another screen, or a supervisor took it over. Your count here was not saved."
      onClose={onClose}
      foot={
        <Button kind="main" onClick={onClose}>
          OK
        </Button>
      }
    />
  );
}

interface Typed extends DrawerCount {
  /** The supervisor who has signed, kept while the dialog is closed. */
  supervisor?: Supervisor;
}
const nothingTyped: Typed = { denomCounts: {}, ewalletActuals: {} };
const unfinished = unfinishedForms<Typed>();

interface CloseFormProps {
  shift: FullShift;
  isKnown: boolean;
  /** False until the figures are read again. Cached ones may lack sales. */
  isFresh: boolean;
  failure: unknown;
  readAgain: () => Promise<unknown>;
  onClose: () => void;
  /** Called with the register when the close starts, and without one if it was refused. */
  onClosing: (register?: CashFund) => void;
}

function CloseForm({ shift, isKnown, isFresh, failure, readAgain, onClose, onClosing }: CloseFormProps) {
  const { register } = shift;
  const { user } = useAuth();
  const { data: settings } = useSettings();
  const { canTransact, blockReason } = useRegisterGate();
  const typed = useFormDraft(unfinished, register.id, nothingTyped);
  const { denomCounts, ewalletActuals } = typed.values;
  const [busy, setBusy] = useState<'closing' | 'reading'>();
  const [error, setError] = useState('');
  const [unstored, setUnstored] = useState<UnstoredReading>();
  const [uncounted, setUncounted] = useState<{ print: boolean }>();
  const counting = useRef<HTMLDivElement>(null);
  // Scroll past the movements to the count, because that is what the cashier came for.
  useEffect(() => {
    if (isKnown && !failure) counting.current?.scrollIntoView();
  }, [isKnown, failure]);
  const signOff = useSignOff(user?.role, user?.username, typed.values.supervisor);

  const tally = useMemo(() => tallyRegister(shift), [shift]);
  const count = compareCount(tally, { denomCounts, ewalletActuals });
  const cashierName = user?.fullName ?? '';
  const supervisor = signOff.approval.supervisor;
  const close: RegisterClose = { register, tally, count, denomCounts, settings, cashierName, supervisor };
  const snapshot = closingSnapshot(close);

  const unread = !isFresh && (failure ? "Couldn't load some figures." : 'The shift totals are still loading.');
  const obstacle =
    (!canTransact && `${blockReason ?? 'Open the register first'}.`) ||
    unread ||
    (signOff.isRequired && !supervisor && 'A supervisor has to sign first.');

  function finish(print: boolean) {
    if (!isCashCountMissing(tally, typed.values)) return end(print);
    beginCount();
    setUncounted({ print });
  }

  async function end(print: boolean) {
    setUncounted(undefined);
    setBusy('closing');
    setError('');
    onClosing(register);
    try {
      await endShift(shift, close, print);
      typed.forget();
      toast('Register closed');
      // Forget the register first, or the customer display would show the till as open for a moment.
      forgetOwnFund();
      onClose();
    } catch (reason) {
      setError(`✗ Close failed: ${refusalMessage(reason, 'Could not close register.')}`);
      setBusy(undefined);
      onClosing();
    }
    await refresh('cashFund');
  }

  async function read(take: typeof printXReading) {
    setBusy('reading');
    setError('');
    try {
      // Without an answer, use the figures on the screen.
      const now = { ...shift, ...(await readShift(register.id).catch(() => undefined)) };
      await take({ shift: now, tally: tallyRegister(now), cashierName, settings });
      if (take === takeZReading) await readAgain();
    } catch (reason) {
      if (reason instanceof UnstoredReading) setUnstored(reason);
      else setError(refusalMessage(reason));
    }
    setBusy(undefined);
  }

  function cancel() {
    typed.forget();
    onClose();
  }

  function leave() {
    typed.set({ supervisor });
    onClose();
  }

  const closing = busy === 'closing' && 'Closing…';
  return (
    <Dialog
      className="max-w-4xl! phone:max-w-none!"
      title="Close Register — Cash Count"
      note={register.openTime && `Cashier: ${cashierName || '—'} · Opened ${formatOpenTime(register.openTime)}`}
      beside={cashierName.trim() && <Badge className="mr-2">{nameInitials(cashierName)}</Badge>}
      error={error}
      noEscape
      onClose={busy ? undefined : leave}
      foot={
        <div className="flex w-full flex-wrap gap-2">
          <Button className={small} disabled={busy === 'closing'} onClick={cancel}>
            Cancel
          </Button>
          <Button
            kind="quiet"
            className={small}
            title="Live mid-shift snapshot — does not close the register or advance the Z-reading sequence"
            obstacle={unread}
            disabled={!!busy}
            onClick={() => read(printXReading)}
          >
            🖨 X-Report
          </Button>
          <Button
            kind="quiet"
            className={small}
            title="Optional BIR-style Z-reading report (cumulative sales-to-date)"
            obstacle={unread}
            disabled={!!busy}
            onClick={() => read(takeZReading)}
          >
            🖨 Z-Report (optional)
          </Button>
          <div className="ml-auto flex gap-2 phone:basis-full">
            <Button
              className={large}
              title="Close the register without printing the report (it's still saved and viewable later)"
              obstacle={obstacle}
              busy={closing}
              onClick={() => finish(false)}
            >
              Close Register (no print)
            </Button>
            <Button kind="main" className={large} obstacle={obstacle} busy={closing} onClick={() => finish(true)}>
              🖨 Print & Close Register
            </Button>
          </div>
        </div>
      }
    >
      {!!failure && (
        <NotLoaded line className="mb-4" title="Couldn't load some figures." error={failure} again={readAgain} />
      )}
      <div aria-busy={!isFresh}>
        {(isKnown || !failure) && <SessionSummary close={snapshot} tally={tally} loading={!isKnown} />}
        <RecordedEntries lists={snapshot}>
          <div className="mt-3">
            <AddExpenseForm />
          </div>
        </RecordedEntries>
        <div ref={counting} className="mt-5 [&_input]:scroll-mb-16">
          <GivenUpSales />
          {typed.isBack && (
            <Notice className="mb-4">
              This is your earlier count. If the drawer has changed since then, count again. "Cancel" clears it.
            </Notice>
          )}
          <Section title="Denomination Count">
            <DenominationCount
              denomCounts={denomCounts}
              disabled={!!closing}
              onChange={(denomCounts) => typed.set({ denomCounts })}
            />
          </Section>
        </div>
        <CashOutcome actualCash={count.actualCash} variance={isKnown ? count.variance : undefined} />
        {isFresh && lacksZReading(shift, tally, settings) && (
          <Notice className="mt-4">
            This shift has no up-to-date Z-Report. If this shop is registered with the BIR, press Z-Report first. It
            can't be made after closing.
          </Notice>
        )}
        {isKnown && tally.showsEwallet && (
          <EwalletConfirmation
            register={register}
            accounts={count.accounts}
            expectedTotal={tally.expectedEwallet}
            typed={ewalletActuals}
            onType={(ewalletActuals) => typed.set({ ewalletActuals })}
          />
        )}
        {signOff.isRequired && <SignOff {...signOff} />}
        {isKnown && <ClosingStatement close={close} />}
      </div>
      {uncounted && (
        <CloseUncounted
          expectedCash={tally.expectedCash}
          onConfirm={() => end(uncounted.print).then(() => false)}
          onClose={() => setUncounted(undefined)}
        />
      )}
      {unstored && (
        <NotStored
          title="The Z-reading was not saved"
          note="The printed copy has no number. Press Retry to save the reading. It then prints again with its number."
          error={unstored.cause}
          store={() => storeAndPrintZReading(unstored.request).then(readAgain)}
          onClose={() => setUnstored(undefined)}
        />
      )}
    </Dialog>
  );
}

/** On the phone the five buttons have two rows: first those that print, then those that close. */
const small = 'phone:h-10! phone:grow phone:px-2! phone:text-sm! phone:max-[24rem]:text-xs!';
const large =
  'phone:h-14! phone:flex-1 phone:px-2! phone:text-sm! phone:leading-tight phone:text-balance phone:whitespace-normal';

/** The counted cash and its difference. It stays in view while somebody counts above it. */
function CashOutcome({ actualCash, variance }: { actualCash: number; variance?: number }) {
  const side = 'flex flex-1 items-baseline justify-between gap-3 phone:flex-col phone:gap-0';
  return (
    <Result className="sticky -bottom-5 z-10 -mx-5 mt-4 flex items-center gap-6 border-y border-line bg-surface-2 px-5 py-2.5 phone:-mx-4 phone:gap-3 phone:px-4">
      <div className={side}>
        <span className="text-sm font-medium text-ink-2">Actual Cash (counted)</span>
        <span className="money text-xl font-semibold">{formatMoney(actualCash)}</span>
      </div>
      <div className={cx(side, 'phone:items-end', varianceTone(variance ?? 0))}>
        <span className="text-sm font-medium">
          {variance === undefined ? 'Cash' : `Cash ${varianceWords(variance)}`}
        </span>
        <span className="money text-xl font-semibold">{variance === undefined ? '—' : formatPlusMinus(variance)}</span>
      </div>
    </Result>
  );
}

/** The approval of a close. A cashier needs a manager or an admin. A manager needs another manager or an admin. */
function useSignOff(role?: Role, username?: string, signed?: Supervisor) {
  const approval = useSignature({
    refusalOf: (found) => approvalRefusal(found, role, username),
    failed: 'Invalid username or password.',
    signed,
  });
  return { role, approval, isRequired: role !== undefined && !may(role, 'signAlone') };
}

function SignOff({ role, approval }: ReturnType<typeof useSignOff>) {
  const { supervisor } = approval;
  const who = may(role, 'supervise') ? 'An admin or another manager' : 'A manager or admin';
  return (
    <div className="mt-5">
      <SupervisorBox
        title={`🔐 Supervisor Authorization ${supervisor ? '✓ Confirmed' : 'Required'}`}
        approval={approval}
        approved={
          supervisor && <AuthorizedBy name={supervisor.fullName || supervisor.username} role={supervisor.role} />
        }
      >
        {who} must enter their credentials to approve this closing report.
      </SupervisorBox>
    </div>
  );
}
