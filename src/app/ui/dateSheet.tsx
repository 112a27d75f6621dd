import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight, type LucideIcon } from 'lucide-react';
import { useState } from 'react';
import { calendarAt, formatLocalDate, startOfDay, todayLocalDate } from '../../domain/dates.ts';
import { formatPickerDateLabel, MONTH_NAMES } from '../../domain/period.ts';
import { Button } from './button.tsx';
import { cx, look } from './classes.ts';
import { Sheet } from './sheet.tsx';

/**
 * The phone's calendar. It opens on the month of the chosen day, or on the current month. Screens use
 * `MobileDatePicker`, which opens this sheet.
 */
export function DateSheet({
  value,
  min = '',
  max = '9999',
  onPick,
  onClose,
}: {
  /** "2026-12-23", or "" for no day. */
  value: string;
  /** Earlier and later days can't be picked. */
  min?: string;
  max?: string;
  /** Receives the picked day, or "" after "Clear". */
  onPick: (day: string) => void;
  onClose: () => void;
}) {
  const today = todayLocalDate();
  const [first, setFirst] = useState(() => {
    const [year = 0, month = 1] = (value || today).split('-').map(Number);
    return startOfDay(year, month - 1, 1);
  });
  const { year, month, weekday } = calendarAt(first);
  const days = Array.from({ length: calendarAt(startOfDay(year, month + 1, 0)).day }, (_, at) =>
    formatLocalDate(startOfDay(year, month, at + 1)),
  );

  function pick(day: string) {
    onPick(day);
    onClose();
  }

  return (
    <Sheet label="Pick date" onClose={onClose}>
      <div className="flex items-center justify-between px-4 pt-1 pb-2">
        <Turn name="Previous year" icon={ChevronsLeft} to={[year - 1, month]} onTurn={setFirst} />
        <Turn name="Previous month" icon={ChevronLeft} to={[year, month - 1]} onTurn={setFirst} />
        <h2 aria-live="polite" className={cx(look.dialogTitle, 'flex-1 text-center')}>
          {MONTH_NAMES[month]} {year}
        </h2>
        <Turn name="Next month" icon={ChevronRight} to={[year, month + 1]} onTurn={setFirst} />
        <Turn name="Next year" icon={ChevronsRight} to={[year + 1, month]} onTurn={setFirst} />
      </div>
      <div className="grid grid-cols-7 gap-y-1 px-4 pb-4 text-center">
        {[...'SMTWTFS'].map((letter, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: some of the days share a letter
          <span key={at} aria-hidden="true" className="pb-1 text-xs font-medium text-ink-3">
            {letter}
          </span>
        ))}
        {days.map((day, at) => (
          <button
            key={day}
            type="button"
            aria-label={formatPickerDateLabel(day)}
            disabled={day < min || day > max}
            aria-pressed={day === value}
            aria-current={day === today ? 'date' : undefined}
            className={look.day}
            style={at ? undefined : { gridColumnStart: weekday + 1 }}
            onClick={() => pick(day)}
          >
            {at + 1}
          </button>
        ))}
      </div>
      <div className={look.dialogFoot}>
        <Button size="large" onClick={() => pick('')}>
          Clear
        </Button>
        <Button size="large" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </Sheet>
  );
}

function Turn({
  name,
  icon: Icon,
  to: [year, month],
  onTurn,
}: {
  name: string;
  icon: LucideIcon;
  to: [year: number, month: number];
  onTurn: (first: Date) => void;
}) {
  return (
    <Button kind="quiet" size="icon" aria-label={name} onClick={() => onTurn(startOfDay(year, month, 1))}>
      <Icon className="size-5" />
    </Button>
  );
}
