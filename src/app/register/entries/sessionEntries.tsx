/*
 * Lists the adjustments of a shift in order of time and lets permitted users correct them in
 * place. Cash and e-wallet entries are merged into one list, and each row swaps itself for a small
 * editor when Edit is pressed. The editor sends its changes, waits for the register data to be
 * refreshed and then turns back into a row. An entry is identified by its time, both as the key in
 * the list and in the update.
 */
import { useState } from 'react';
import { formatTime } from '../../../domain/dates.ts';
import { currencySymbol, formatPlusMinus } from '../../../domain/money.ts';
import { readNumber, withoutRoundingNoise } from '../../../domain/numbers.ts';
import { type CashFund, type CashFundAdjustment, isPrepaidLoad } from '../../../domain/register/register.ts';
import { ewalletAccountLabel } from '../../../domain/store/settings.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import {
  Button,
  cx,
  EmojiText,
  ErrorLine,
  Input,
  MoneyField,
  partKeyHandler,
  useAct,
  useDraft,
  useObstacle,
  useReportUnsaved,
} from '../../ui/index.ts';
import { updateCashFundAdjustment } from '../api.ts';

/** The pay-ins and pay-outs of the shift, or its prepaid loads. Admins can correct them here. */
export function SessionEntries({ register, loads = false }: { register: CashFund; loads?: boolean }) {
  const { may } = useAuth();
  const { data: settings } = useSettings();
  // An entry whose account is not in the settings gets the fallback text. The same happens while
  // the settings are still loading.
  const walletOf = ({ ewalletAccountSyncId }: CashFundAdjustment) => {
    const account = settings?.ewalletAccounts.find(({ id }) => id === ewalletAccountSyncId);
    return `📱 ${account ? ewalletAccountLabel(account) : 'Unassigned / legacy'}`;
  };
  // Splits the entries in two: with `loads` set only prepaid loads pass, without it everything
  // else does.
  const shown = (entry: CashFundAdjustment) => isPrepaidLoad(entry) === loads;
  // Expenses are left out of the cash entries only; the e-wallet entries go through `shown` alone.
  // Sorting compares the times as text, which gives the right order as long as they share one
  // format. The filters make new arrays, so the lists of the register are not reordered.
  const entries = [
    ...register.adjustments
      .filter((entry) => shown(entry) && entry.type !== 'expense')
      .map((entry) => ({ entry, side: '💵 Cash' })),
    ...register.ewalletAdjustments.filter(shown).map((entry) => ({ entry, side: walletOf(entry) })),
  ].sort((a, b) => a.entry.time.localeCompare(b.entry.time));
  if (entries.length === 0) return null;
  return (
    <section>
      <h3 className="text-sm font-semibold">This Session</h3>
      <ul className="divide-y divide-line">
        {entries.map(({ entry, side }) => (
          <AdjustmentEntryRow
            key={entry.time}
            registerId={register.id}
            entry={entry}
            side={side}
            canEdit={may('runTheStore') && !entry.isAutomatic}
          />
        ))}
      </ul>
    </section>
  );
}

/** The purpose of an entry: its reason, or the category and note of an expense. */
const purposeOf = ({ reason, category, note }: CashFundAdjustment): string =>
  reason || [category, note].filter(Boolean).join(' · ') || '—';

/** An entry, or the fields to correct it. */
export function AdjustmentEntryRow({
  registerId,
  entry,
  side,
  canEdit,
}: {
  registerId: number;
  entry: CashFundAdjustment;
  /** The text for where the money is: cash, or the e-wallet account. */
  side: string;
  /**
   * SessionEntries sets this for users who may "runTheStore", and not for automatic entries.
   */
  canEdit: boolean;
}) {
  // Has three states: undefined before the first edit, true while editing, false after it. Only
  // false makes the Edit button take the focus, so a list that has just opened does not pull it
  // away from the form.
  const [isEditing, setIsEditing] = useState<boolean>();
  const { amount, time } = entry;
  if (isEditing) return <EntryEditor registerId={registerId} entry={entry} onClose={() => setIsEditing(false)} />;
  return (
    <li className="flex items-center gap-3 py-2">
      <span className="min-w-0 flex-1">
        <span className="block font-medium wrap-anywhere">
          <EmojiText>{purposeOf(entry)}</EmojiText>
        </span>
        <span className="text-xs text-ink-2">
          <EmojiText>{side}</EmojiText> · <span className="money">{formatTime(time)}</span>
        </span>
      </span>
      <span className={cx('money font-semibold', amount < 0 ? 'text-danger' : 'text-good')}>
        {formatPlusMinus(amount)}
      </span>
      {canEdit && (
        <Button
          kind="quiet"
          size="small"
          className="pr-0! pl-3!"
          // Take the focus after a correction, or the next Enter would go to the dialog.
          autoFocus={isEditing === false}
          onClick={() => setIsEditing(true)}
        >
          Edit
        </Button>
      )}
    </li>
  );
}

/**
 * Corrects the amount of an entry and, unless it is an expense, its reason. It does not offer to
 * change the direction, the side or the time.
 */
function EntryEditor({
  registerId,
  entry,
  onClose,
}: {
  registerId: number;
  entry: CashFundAdjustment;
  onClose: () => void;
}) {
  // The amount is edited without its sign: an entry of -250 appears as 250. The draft holds text,
  // as the fields do, and formOf turns it into numbers.
  const { values, set, changed, changesOf } = useDraft({
    amount: String(withoutRoundingNoise(Math.abs(entry.amount))),
    reason: entry.reason ?? '',
  });
  // Used for the check below and for the changes that are sent, so both read the input in the same
  // way. Typing -250 gives 250, and unreadable text gives 0, which counts as incomplete.
  const formOf = ({ amount, reason }: typeof values) => ({ amount: Math.abs(readNumber(amount) ?? 0), reason });
  const { isBusy, error, act } = useAct();
  // An expense shows its category and note as fixed text here. It has no reason field, so a
  // missing reason must not block saving.
  const hasReason = entry.type !== 'expense';
  const isComplete = formOf(values).amount > 0 && (!hasReason || values.reason.trim() !== '');
  const obstacle = !isComplete && (hasReason ? 'Enter an amount and a reason' : 'Enter an amount');
  // Enter calls this when something is missing and `save` otherwise, so the keyboard cannot send
  // an incomplete correction.
  const tellObstacle = useObstacle(obstacle);
  useReportUnsaved(changed.length > 0 && `The change of "${purposeOf(entry)}" is not saved yet: press Save below it.`);

  const save = () =>
    act(async () => {
      await updateCashFundAdjustment(registerId, entry.time, changesOf(formOf));
      // Awaited before closing, so the row does not come back with the old amount. If the update
      // or the refresh fails, onClose is not reached and the editor stays open with what was
      // typed.
      await refresh('cashFund');
      onClose();
    });

  // The keys are handled on the row itself, because it sits inside a larger dialog: here Enter
  // saves this correction, and Escape leaves only the editor.
  return (
    <li
      data-takes-escape
      className="grid grid-cols-[1fr_8rem] gap-2 py-2.5"
      onKeyDown={partKeyHandler({ onEnter: tellObstacle ?? save, onEscape: onClose })}
    >
      {hasReason ? (
        <Input
          aria-label="Reason"
          value={values.reason}
          onChange={(reason) => set({ reason })}
          className="h-9! phone:h-11!"
        />
      ) : (
        <span className="self-center font-medium wrap-anywhere">
          <EmojiText>{purposeOf(entry)}</EmojiText>
        </span>
      )}
      <MoneyField
        autoFocus
        aria-label={`Amount (${currencySymbol()})`}
        value={values.amount}
        onChange={(amount) => set({ amount })}
        className="[&_input]:h-9! phone:[&_input]:h-11!"
      />
      {error && <ErrorLine className="col-span-2">{error}</ErrorLine>}
      <span className="col-span-2 flex justify-end gap-2">
        <Button kind="quiet" size="small" onClick={onClose}>
          Cancel
        </Button>
        <Button kind="soft" size="small" busy={isBusy && 'Saving…'} obstacle={obstacle} onClick={save}>
          Save
        </Button>
      </span>
    </li>
  );
}
