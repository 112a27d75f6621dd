/*
 * Holds and shows the part of a take-over close that the cashier takes part in: their password,
 * the counted drawer and the comparison with the shift totals. The hook loads the shift, tallies
 * it and compares the tally with the typed counts on each render, while TakeoverCount draws what
 * the hook returns. The typed counts belong to the caller's form draft and are changed through its
 * setter. The caller checks the obstacle first and then asks for the result, which bundles the
 * amounts, snapshot and printed report for the request.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { formatMoney, formatPlusMinus, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import type { Supervisor } from '../../../domain/people.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { takeoverSnapshot } from '../../../domain/register/takeover.ts';
import {
  accountsToCount,
  type CountedAccount,
  compareCount,
  type DrawerCount,
  isCashCountMissing,
  type RegisterCloseTally,
  tallyRegister,
} from '../../../domain/register/tally.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import { takeoverReportHtml } from '../../print/takeoverReport.ts';
import { useAllStaff, useSettings } from '../../store/api.ts';
import { cx, EmojiText, type FormDraft, look, Notice, NotLoaded, PasswordInput } from '../../ui/index.ts';
import { useShift } from '../shift.ts';
import { AccountCounts } from './accountCounts.tsx';
import { DenominationCount } from './denominationCount.tsx';
import { lacksZReading } from './readings.ts';
import { Section, varianceTone, varianceWords } from './sections.tsx';

/**
 * The state of a take-over close with the cashier: the typed count and its result. It is kept while the dialog shows
 * the close without the cashier.
 */
export function useTakeoverCount(
  register: CashFund,
  isShown: boolean,
  { values, set }: Pick<FormDraft<DrawerCount>, 'values' | 'set'>,
) {
  // This flag goes from false to true and never back. Shift loading therefore starts when the
  // count is first shown, and hiding the count later doesn't give the shift up.
  const [isWanted, setIsWanted] = useState(isShown);
  // Setting state during render makes React render again at once. The check on the flag is what
  // stops this from looping.
  if (isShown && !isWanted) setIsWanted(true);
  const { shift, isKnown, isFresh, error, readAgain } = useShift(isWanted ? register : null);
  const { data: settings } = useSettings();
  // Until the list has been fetched after mounting, the login counts as working. After that, a
  // cashier who isn't in the list is treated like one whose login is disabled.
  const { data: staff, isFetchedAfterMount } = useAllStaff();
  // Wait for a fresh list, because an older one may lack somebody who was just added or enabled.
  const isLoginOff =
    isFetchedAfterMount && staff !== undefined && !staff.find(({ id }) => id === register.userId)?.active;
  // The password is kept in component state and not in the form draft, so it isn't stored with the
  // typed counts.
  const [cashierPassword, setCashierPassword] = useState('');
  const { denomCounts, ewalletActuals } = values;
  // The tally depends on the shift alone, so typing a count doesn't compute it again. It stays
  // undefined until the shift is known.
  const tally = useMemo(() => (shift && isKnown ? tallyRegister(shift) : undefined), [shift, isKnown]);
  const counted = tally && compareCount(tally, { denomCounts, ewalletActuals });
  // In a shop without e-wallets, the tally has one account without a name, which nobody can count.
  const accounts = accountsToCount(counted?.accounts ?? []).filter(
    ({ accountId }) => accountId !== null || tally?.showsEwallet,
  );
  // The obstacle is the first reason that applies, or false if there is none. A disabled login
  // comes first, because asking for a password would be pointless then. The figures are shown as
  // soon as they are known, but closing also waits until they are fresh. An account whose balance
  // is still null blocks the close, while a typed zero does not.
  return {
    tally,
    counted,
    accounts,
    isUncounted: tally !== undefined && isCashCountMissing(tally, values),
    lacksReading: isFresh && shift !== null && tally !== undefined && lacksZReading(shift, tally, settings),
    error,
    readAgain,
    isLoginOff,
    cashierPassword,
    setCashierPassword,
    denomCounts,
    ewalletActuals,
    set,
    obstacle:
      (isLoginOff && `${register.userName}'s login is disabled.`) ||
      (!cashierPassword && `${register.userName} has to sign with their password.`) ||
      (!isFresh && (error ? "Couldn't load some figures." : 'The shift totals are still loading.')) ||
      (accounts.some(({ actual }) => actual === null) && 'Enter the balance of each e-wallet account.'),
    // Gathers what the close request needs from the current render. The supervisor is passed in
    // because the signature is held by the caller, and their name goes into the report.
    result(supervisor: Supervisor) {
      // The tally and the comparison can be undefined while loading, so this stops the close
      // before anything is sent.
      if (!shift || !tally || !counted) throw new Error('The shift totals are still loading.');
      // One snapshot feeds both the e-wallet amount and the printed report, so the two can't
      // disagree.
      const snapshot = takeoverSnapshot(shift, tally, counted, denomCounts);
      return {
        shift,
        cashierPassword,
        closeAmount: counted.actualCash,
        closeEwalletAmount: snapshot.actualEwallet,
        snapshot,
        htmlReport: takeoverReportHtml({ fund: register, snapshot, supervisor }),
      };
    },
  };
}

export function TakeoverCount({
  register: { userName },
  count,
}: {
  register: CashFund;
  count: ReturnType<typeof useTakeoverCount>;
}) {
  const { tally, counted, accounts, error, readAgain } = count;
  // The signature section doesn't depend on the figures, so the cashier can sign while they load.
  // An error is shown above the figures and doesn't hide those that are already known. With a
  // disabled login, the password box gives way to advice to use the other mode.
  return (
    <>
      <Section title="Original cashier signature">
        {count.isLoginOff ? (
          <Notice>
            {`${userName}'s login is disabled. Count the drawer together, choose "Cashier unavailable", and write the counted amount in the reason.`}
          </Notice>
        ) : (
          <div className="rounded-md border border-accent-mid bg-accent-soft p-3">
            <p className="mb-2 text-sm">{userName} must enter their password to sign this close.</p>
            <PasswordInput
              hiddenFromBrowser
              value={count.cashierPassword}
              placeholder={`${userName}'s password`}
              aria-label={`${userName}'s password`}
              onChange={count.setCashierPassword}
            />
          </div>
        )}
      </Section>
      {!!error && (
        <NotLoaded line className="mt-4" title="Couldn't load some figures." error={error} again={readAgain} />
      )}
      {tally && counted && (
        <>
          {count.lacksReading && !count.isLoginOff && (
            <Notice className="mt-4">
              {`This shift has no up-to-date Z-Report. If this shop is registered with the BIR, ${userName} must first sign in here and press Z-Report in Close Register. It can't be made after closing.`}
            </Notice>
          )}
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
          {accounts.length > 0 && (
            <Section title={`E-Wallet count${onlyNamed(accounts)}`}>
              <AccountCounts
                outcome="E-Wallet"
                accounts={accounts}
                expectedTotal={tally.expectedEwallet}
                typed={count.ewalletActuals}
                onType={(ewalletActuals) => count.set({ ewalletActuals })}
              />
            </Section>
          )}
        </>
      )}
    </>
  );
}

/**
 * Names the account in the section title when it is the only one and has an id. A single account
 * labelled Main gives " — Main", while two accounts or an empty list add nothing.
 */
function onlyNamed([account, ...others]: readonly CountedAccount[]): string {
  return account && others.length === 0 && account.accountId !== null ? ` — ${account.label}` : '';
}

function Line({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <div className={cx('flex justify-between gap-4 py-0.5', className)}>
      <span>
        <EmojiText>{label}</EmojiText>
      </span>
      <span className="money">{children}</span>
    </div>
  );
}

/**
 * The words, the colour and the signed amount all come from the same variance, so they change
 * together as the count is typed.
 */
function VarianceRow({ label, variance }: { label: string; variance: number }) {
  return (
    <Line label={`${label} ${varianceWords(variance)}`} className={cx('font-medium', varianceTone(variance))}>
      {formatPlusMinus(variance)}
    </Line>
  );
}

/**
 * Shows the tally alone, so these rows stay the same while the drawer is being counted.
 */
function SessionReconciliation({ tally }: { tally: RegisterCloseTally }) {
  const { adjustmentTotal } = tally;
  // The label doubles as the React key, which the payment rows need because they are rendered as
  // an array. Labels must therefore differ among those rows.
  const line = (label: string, amount: number) => (
    <Line key={label} label={label}>
      {formatMoney(amount)}
    </Line>
  );
  // Zero and negative amounts give false, which React renders as nothing. Refunds are passed as
  // positive amounts, with the minus sign in their label.
  const ifAny = (label: string, amount: number) => amount > 0 && line(label, amount);
  // Cash and e-wallet sales appear even at zero, but credit sales only when there are some. The
  // key order sets the row order.
  const sold: Record<PaymentPart, ReactNode> = {
    cash: line('💵 Cash Sales', tally.cashSales),
    ewallet: line('📱 E-Wallet Sales', tally.ewalletSales),
    credit: ifAny('📒 Credit Sales (not paid)', tally.creditSales),
  };
  // Adjustments can go either way, so they are tested against zero centavos and not with ifAny,
  // which would hide a negative total.
  return (
    <div className="rounded-md bg-surface-2 px-4 py-3 text-sm">
      {line('Opening Cash', tally.openAmount)}
      {line('Opening E-Wallet', tally.openEwalletAmount)}
      {Object.values(sold)}
      {ifAny('↳ Credit paid (cash)', tally.utangCash)}
      {ifAny('↳ Credit paid (e-wallet)', tally.utangEwallet)}
      {ifAny('− Cash Refunds', tally.cashRefunds)}
      {ifAny('− E-Wallet Refunds', tally.ewalletRefunds)}
      {toCentavos(adjustmentTotal) !== 0 && (
        <Line label="± Cash Adjustments" className={adjustmentTotal < 0 ? 'text-danger' : 'text-good'}>
          {formatPlusMinus(adjustmentTotal)}
        </Line>
      )}
      <hr className="my-2 border-dashed border-line-strong" />
      <Line label="Expected Cash" className="font-semibold">
        {formatSignedMoney(tally.expectedCash)}
      </Line>
      <Line label="Expected E-Wallet" className="font-semibold">
        {formatSignedMoney(tally.expectedEwallet)}
      </Line>
    </div>
  );
}
