import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';

/** In the shop's time zone this is already January 1. */
const NEW_YEAR = '2027-12-31T16:30:15.250Z';

const ANSWERS = {
  [`calendarAt('${NEW_YEAR}')`]: { year: 2028, month: 0, day: 1, weekday: 6, hour: 0 },
  'startOfDay(2028, 2, 0)': '2028-02-28T16:00:00.000Z',
  'startOfDay(2027, 12, 1)': '2027-12-31T16:00:00.000Z',
  // Los Angeles skips this hour, because its summer time begins.
  "instantOn('2027-03-14', '02:30')": '2027-03-13T18:30:00.000Z',
  "instantOn('2027-03-14')": '2027-03-13T16:00:00.000Z',
  "parseInstant('2027-03-14T02:30:15.250')": '2027-03-13T18:30:15.250Z',
  "parseInstant('2027-03-14T02:30Z')": '2027-03-14T02:30:00.000Z',
  "parseInstant('2027-03-14T02:30-07:00')": '2027-03-14T09:30:00.000Z',
  // A day without a time starts in UTC, as in a `Date`.
  "parseInstant('2027-03-14')": '2027-03-14T00:00:00.000Z',
  // A mistyped year still sorts before the others.
  "formatLocalDate('0206-06-15T12:00Z')": '0206-06-15',
  "parseInstant('no day')": null,
  [`shopFormat('en-CA', { dateStyle: 'short', timeStyle: 'medium', hourCycle: 'h23' }).format(new Date('${NEW_YEAR}'))`]:
    '2028-01-01, 00:30:15',
};

test.each(['Asia/Manila', 'Asia/Dubai', 'America/Los_Angeles'])(
  'a device in %s uses the time of the shop',
  async (TZ) => {
    const questions = Object.keys(ANSWERS);
    const program = `import { calendarAt, formatLocalDate, instantOn, parseInstant, shopFormat, startOfDay } from './src/domain/dates.ts';
    console.log(JSON.stringify([${questions}]))`;
    const options = ['--import', 'tsx', '--input-type=module', '--eval', program];
    const { stdout } = await promisify(execFile)(process.execPath, options, { env: { ...process.env, TZ } });
    const answers: unknown[] = JSON.parse(stdout);
    expect(Object.fromEntries(questions.map((question, at) => [question, answers[at]]))).toEqual(ANSWERS);
  },
);
