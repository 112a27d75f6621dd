import { isCalendarDay, shopFormat } from '../../domain/dates.ts';

const SEPARATORS = /[/.-]+/;

/**
 * Reads a date that was typed with separators, such as "2/1/2026". Returns "" if there is no such date, and undefined
 * if no separator stands between digits. Missing parts come from the `old` date. If the field was empty, they come from
 * the date that the browser has `read` from the keys. If Backspace has `removed` the second part, and only a year
 * follows, that part still applies.
 *
 * Browsers ignore separators: after "2/1", they take the 2 of the year for the second digit of the day.
 */
export function readTypedDate(keys: string, old: string, read: string, removed = ''): string | undefined {
  if (!/\d[/.-]+\d/.test(keys)) return undefined;
  const [oldYear = '', oldMonth = '', oldDay = ''] = (old || read).split('-');
  const monthFirst = isMonthFirst();
  // After two digits the browser shows the next part, so the year may follow without a separator.
  const parts = keys.replace(/\d{4}$/, '/$&').split(SEPARATORS);
  const reachesYear = read.startsWith('00') || /\d{4}$/.test(keys);
  if (parts.length === 2 && reachesYear) {
    if (removed) parts.splice(1, 0, removed);
    // Somebody clicked the second part and typed from there. The first part stays as it was.
    else parts.unshift(monthFirst ? oldMonth : oldDay);
  }
  const [first, second, year, ...rest] = parts;
  const [month, day] = monthFirst ? [first, second] : [second, first];
  const date = [
    (year || oldYear).padStart(4, '0'),
    (month || oldMonth).padStart(2, '0'),
    (day || oldDay).padStart(2, '0'),
  ].join('-');
  return rest.length === 0 && isCalendarDay(date) && date > '0001' ? date : '';
}

/** The message for typed keys that are no date. */
export const refusalOfDate = (keys: string): string =>
  `${keys} is not a date. Nothing was changed. Type ${isMonthFirst() ? 'month/day' : 'day/month'}/year.`;

/** Writes "0526-10-27" as people type it: "10/27/526". */
export function asTyped(date: string): string {
  const [year, month, day] = date.split('-').map(Number);
  return (isMonthFirst() ? [month, day, year] : [day, month, year]).join('/');
}

/**
 * Whether date fields show the month before the day. On Windows that is a setting of the system, and `Intl` doesn't
 * know it. So this measures two fields: a part on a line of its own needs one line less if it comes first.
 */
function isMonthFirst(): boolean {
  const [month = 0, day = 0] = [
    '[&::-webkit-datetime-edit-month-field]:block',
    '[&::-webkit-datetime-edit-day-field]:block',
  ].map((className) => {
    const field = Object.assign(document.createElement('input'), { type: 'date', className });
    document.body.append(field);
    const { offsetHeight } = field;
    field.remove();
    return offsetHeight;
  });
  // Firefox can't be measured, but its fields follow `Intl`.
  return month === day ? shopFormat().formatToParts()[0]?.type === 'month' : month < day;
}
