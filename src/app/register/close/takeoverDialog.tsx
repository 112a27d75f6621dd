import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useMemo, useState } from 'react';
import { currencySymbol, formatEffect, formatMoney, toCentavos } from '../../../domain/money.ts';
import type { Supervisor } from '../../../domain/people.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { compareTakeoverCount, takeoverSnapshot, tallyTakeover } from '../../../domain/register/takeover.ts';
import { accountKey, type CountedAccount, type RegisterCloseTally } from '../../../domain/register/tally.ts';
import { takeoverReportHtml } from '../../print/takeoverReport.ts';
import { refresh } from '../../shell/queries.ts';
import { type SupervisorApproval, SupervisorBox, useSignature } from '../../shell/supervisorApproval.tsx';
import {
  Button,
  CloseButton,
  cx,
  Dialog,
  Field,
  FormDialog,
  type FormDraft,
  Loaded,
  look,
  Notice,
  NotLoaded,
  NumberField,
  PasswordInput,
  Text,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { getCashFund, overrideCloseCashFund, takeoverCloseCashFund } from '../api.ts';
import { useShift } from '../shift.ts';
import { isClosedAfterAll } from './closeRegister.ts';
import { type DenomCounts, DenominationCount } from './denominationCount.tsx';
import { AuthorizedBy, Section, varianceTone, varianceWords } from './sections.tsx';

type Mode = 'normal' | 'override';

interface TakeoverProps {
  fundId: number;
  /** "override" where the cashier is known to be away. */
  defaultMode?: Mode;
  /** Given up. */
  onClose: () => void;
  onSuccess: () => void;
}

/** Closes the register that somebody else has left open: counted and signed by its cashier, or without them. */
export default function TakeoverCloseDialog(props: TakeoverProps) {
  const { fundId, onClose } = props;
  const register = useQuery({ queryKey: ['cashFund', fundId], queryFn: () => getCashFund(fundId) });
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
  const [mode, setMode] = useState(defaultMode);
  const typed = useFormDraft(unfinished, id, nothingTyped);
  const { reason } = typed.values;
  const approval = useSignature({
    refusalOf: (found) => signatureRefusal(found, userId),
    failed: 'Invalid username or password.',
  });
  const [isClosing, setIsClosing] = useState(false);
  const count = useTakeoverCount(register, mode, typed);
  const obstacle =
    (mode === 'override' ? !reason.trim() && 'Write down the reason.' : count.obstacle) ||
    (!approval.supervisor && 'A supervisor has to sign first.');

  async function close() {
    const { supervisor, password: supervisorPassword } = approval;
    if (!supervisor) return false;
    const signed = { supervisorUsername: supervisor.username, supervisorPassword };
    setIsClosing(true);
    try {
      if (mode === 'override') await overrideCloseCashFund(id, { ...signed, reason });
      else await takeoverCloseCashFund(id, { ...signed, ...count.result(supervisor) });
    } catch (error) {
      if (!(await isClosedAfterAll(id, error))) throw error;
    } finally {
      setIsClosing(false);
    }
    await refresh('cashFund');
    onSuccess();
    return false;
  }

  return (
    <FormDialog
      className="max-w-4xl! phone:max-w-none!"
      title={`Take Over Terminal — Close ${userName}`}
      beside={<CloseButton disabled={isClosing} onClick={onClose} />}
      kind="danger"
      size="large"
      act={mode === 'override' ? 'Override close' : 'Close register'}
      doing={mode === 'override' ? 'Overriding…' : 'Closing…'}
      obstacle={obstacle}
      draft={typed}
      save={close}
      onClose={onClose}
    >
      <fieldset disabled={isClosing}>
        <Modes chosen={mode} onChange={setMode} />
        {mode === 'override' ? (
          <OverrideReason userName={userName} reason={reason} onChange={(reason) => typed.set({ reason })} />
        ) : (
          <TakeoverCount register={register} count={count} />
        )}
        <div className="mt-5">
          <TakeoverSignature approval={approval} userName={userName} />
        </div>
      </fieldset>
    </FormDialog>
  );
}

interface Typed {
  reason: string;
  denomCounts: DenomCounts;
  ewalletActuals: Readonly<Record<string, string>>;
}
const nothingTyped: Typed = { reason: '', denomCounts: {}, ewalletActuals: {} };
const unfinished = unfinishedForms<Typed>();

function signatureRefusal({ id, role }: Supervisor, cashierId: number): string | undefined {
  if (role !== 'admin' && role !== 'manager') return 'Supervisor must be an admin or manager.';
  if (id === cashierId) return 'Supervisor must be a different user than the original cashier.';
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
            <Text>⚠ Override close — no cash count</Text>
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

/** What is typed for a close with its cashier, and what comes of it. It outlasts a look at the other way to close. */
function useTakeoverCount(register: CashFund, mode: Mode, { values, set }: FormDraft<Typed>) {
  const [isWanted, setIsWanted] = useState(mode === 'normal');
  if (mode === 'normal' && !isWanted) setIsWanted(true);
  const { shift, isKnown, isFresh, error, readAgain } = useShift(isWanted ? register : null);
  const [cashierPassword, setCashierPassword] = useState('');
  const { denomCounts, ewalletActuals } = values;
  const tally = useMemo(() => (shift && isKnown ? tallyTakeover(shift) : undefined), [shift, isKnown]);
  const counted = tally && compareTakeoverCount(tally, { denomCounts, ewalletActuals });
  return {
    ...{ tally, counted, error, readAgain, cashierPassword, setCashierPassword, denomCounts, ewalletActuals, set },
    obstacle:
      (!cashierPassword && `${register.userName} has to sign with their password.`) ||
      (!isFresh && (error ? 'Some figures did not load.' : 'The figures of the shift are still being read.')) ||
      (counted?.accounts.some(({ actual }) => actual === null) && 'Type what each e-wallet account holds.'),
    result(supervisor: Supervisor) {
      if (!shift || !tally || !counted) throw new Error('The figures of the shift are still being read.');
      const snapshot = takeoverSnapshot(shift, tally, counted, denomCounts);
      return {
        cashierPassword,
        closeAmount: counted.actualCash,
        closeEwalletAmount: counted.actualEwallet,
        snapshot,
        htmlReport: takeoverReportHtml({ fund: register, snapshot, supervisor }),
      };
    },
  };
}

function TakeoverCount({
  register: { userName },
  count,
}: {
  register: CashFund;
  count: ReturnType<typeof useTakeoverCount>;
}) {
  const { tally, counted, error, readAgain } = count;
  return (
    <>
      <Section title="Original cashier signature">
        <div className="rounded-md border border-accent-mid bg-accent-soft p-3">
          <p className="mb-2 text-sm">{userName} must enter their password to sign this close.</p>
          <PasswordInput
            value={count.cashierPassword}
            placeholder={`${userName}'s password`}
            aria-label={`${userName}'s password`}
            autoComplete="off"
            onChange={count.setCashierPassword}
          />
        </div>
      </Section>
      {!!error && (
        <NotLoaded line className="mt-4" title="Some figures did not load." error={error} again={readAgain} />
      )}
      {tally && counted && (
        <>
          <Section title="Session reconciliation">
            <SessionReconciliation tally={tally} />
          </Section>
          <Section title="Cash drawer — denomination count">
            <p className={cx(look.hint, '-mt-1 mb-2')}>Count each denomination in the drawer and enter the quantity.</p>
            <DenominationCount
              symbol="₱"
              denomCounts={count.denomCounts}
              onChange={(denomCounts) => count.set({ denomCounts })}
            />
            <div className="mt-3 rounded-md bg-surface-2 px-4 py-2.5">
              <Line label="Actual Cash (counted)" className="font-semibold">
                {formatMoney(counted.actualCash)}
              </Line>
              <VarianceRow label="Cash" variance={counted.variance} />
            </div>
          </Section>
          <EwalletCount
            accounts={counted.accounts}
            expectedTotal={tally.expectedEwallet}
            typed={count.ewalletActuals}
            onType={(ewalletActuals) => count.set({ ewalletActuals })}
          />
        </>
      )}
    </>
  );
}

function Line({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <div className={cx('flex justify-between gap-4 py-0.5', className)}>
      <span>
        <Text>{label}</Text>
      </span>
      <span className="money">{children}</span>
    </div>
  );
}

function VarianceRow({ label, variance }: { label: string; variance: number }) {
  return (
    <Line label={`${label} ${varianceWords(variance)}`} className={cx('font-medium', varianceTone(variance))}>
      {formatEffect(variance)}
    </Line>
  );
}

function SessionReconciliation({ tally }: { tally: RegisterCloseTally }) {
  const { adjustmentTotal } = tally;
  const more: [string, number][] = [
    ['📒 Credit Sales (not paid)', tally.creditSales],
    ['↳ Credit paid (cash)', tally.utangCash],
    ['↳ Credit paid (e-wallet)', tally.utangEwallet],
  ];
  return (
    <div className="rounded-md bg-surface-2 px-4 py-3 text-sm">
      <Line label="Opening Cash">{formatMoney(tally.openAmount)}</Line>
      <Line label="Opening E-Wallet">{formatMoney(tally.openEwalletAmount)}</Line>
      <Line label="💵 Cash Sales">{formatMoney(tally.cashSales)}</Line>
      <Line label="📱 E-Wallet Sales">{formatMoney(tally.ewalletSales)}</Line>
      {more.map(
        ([label, amount]) =>
          amount > 0 && (
            <Line key={label} label={label}>
              {formatMoney(amount)}
            </Line>
          ),
      )}
      {toCentavos(adjustmentTotal) !== 0 && (
        <Line label="± Cash Adjustments" className={adjustmentTotal < 0 ? 'text-danger' : 'text-accent-strong'}>
          {formatEffect(adjustmentTotal)}
        </Line>
      )}
      <hr className="my-2 border-dashed border-line-strong" />
      <Line label="Expected Cash" className="font-semibold">
        {formatMoney(tally.expectedCash)}
      </Line>
      <Line label="Expected E-Wallet" className="font-semibold">
        {formatMoney(tally.expectedEwallet)}
      </Line>
    </div>
  );
}

function EwalletCount({
  accounts,
  expectedTotal,
  typed,
  onType,
}: {
  accounts: readonly CountedAccount[];
  expectedTotal: number;
  typed: Readonly<Record<string, string>>;
  onType: (typed: Readonly<Record<string, string>>) => void;
}) {
  if (accounts.length === 0) return null;
  const only = accounts.length === 1 && accounts[0]!.accountId !== null ? accounts[0] : undefined;
  const isSeveral = accounts.length > 1;
  return (
    <Section title={`E-Wallet count${only ? ` — ${only.label}` : ''}`}>
      <div className={cx('grid gap-3 phone:grid-cols-1', isSeveral && 'grid-cols-2')}>
        {accounts.map(({ accountId, label, expected, variance }) => {
          const key = accountKey(accountId);
          return (
            <div key={key} className="rounded-md border border-line p-3 text-sm">
              {isSeveral && <b className="font-semibold">{label}</b>}
              <Line label="Expected">{formatMoney(expected)}</Line>
              <Field label={`Actual (${currencySymbol()})`} className="my-1.5">
                <NumberField
                  className="text-right font-semibold"
                  placeholder={formatMoney(expected)}
                  value={typed[key] ?? ''}
                  onChange={(text) => onType({ ...typed, [key]: text })}
                />
              </Field>
              {variance !== null && <VarianceRow label="E-Wallet" variance={variance} />}
            </div>
          );
        })}
      </div>
      {isSeveral && (
        <Line label="Total Expected E-Wallet" className="mt-3 px-3 font-semibold">
          {formatMoney(expectedTotal)}
        </Line>
      )}
    </Section>
  );
}

function TakeoverSignature({ approval, userName }: { approval: SupervisorApproval; userName: string }) {
  const { supervisor } = approval;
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
      An admin or a different manager (not {userName}) must enter their credentials to approve this take-over close.
    </SupervisorBox>
  );
}
