import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';

/** Where the shop stands it is January 1 already. */
const NEW_YEAR = '2027-12-31T16:30:15.250Z';

const QUESTIONS = [
  ...['FullYear', 'Month', 'Date', 'Day', 'Hours', 'Minutes', 'Seconds', 'Milliseconds', 'TimezoneOffset'].map(
    (part) => `date.get${part}()`,
  ),
  'date.setHours(24, 0, 0, 0)',
  'date.setDate(0)',
  'date.setMonth(1, 29)',
  'date.setFullYear(2029)',
  'new Date(NaN).setFullYear(2028)',
  'date.toLocaleString("en-PH")',
  'date.toLocaleDateString("en-PH", { month: "long", day: "numeric" })',
  'date.toLocaleTimeString("en-PH", { timeZone: "Asia/Tokyo" })',
  'new Intl.DateTimeFormat("en-PH", { dateStyle: "short", timeStyle: "short" }).format(date)',
  'Intl.DateTimeFormat("en-PH", { timeZone: undefined, timeStyle: "long" }).format(date)',
  'new Intl.DateTimeFormat("en-PH", { timeZone: "UTC", timeStyle: "long" }).format(date)',
  // The clocks of Los Angeles have no such time.
  '+new Date(2027, 2, 14, 2, 30)',
  '+new Date(2027, 0)',
  ...[
    '2027-03-14T02:30',
    '2027-03-14T02:30:15.250',
    '2027-03-14',
    '2027-03-14T02:30Z',
    '2027-03-14T02:30-07:00',
    'no day',
  ].flatMap((text) => [`+new Date("${text}")`, `Date.parse("${text}")`]),
  '+new Date(0)',
  '+new Date(date)',
  '+new Date(undefined)',
  'Math.abs(new Date() - Date.now()) < 1000',
  'new Date() instanceof Date && date.constructor === Date && typeof Date() === "string"',
  'structuredClone(date).getDate()',
];

async function answersIn(timeZone: string): Promise<Record<string, string>> {
  const answers = QUESTIONS.map((question) => {
    return `[${JSON.stringify(question)}, String((() => { const date = new Date("${NEW_YEAR}"); return ${question}; })())]`;
  });
  const program = `import './src/domain/shopZone.ts'; console.log(JSON.stringify([${answers}]))`;
  const options = ['--import', 'tsx', '--input-type=module', '--eval', program];
  const { stdout } = await promisify(execFile)(process.execPath, options, { env: { ...process.env, TZ: timeZone } });
  return Object.fromEntries(JSON.parse(stdout));
}

test('dates and their formats answer abroad as they do in the shop', async () => {
  const [inShop, ...abroad] = await Promise.all(['Asia/Manila', 'Asia/Dubai', 'America/Los_Angeles'].map(answersIn));
  expect(inShop).toMatchObject({ 'date.getFullYear()': '2028', 'date.getHours()': '0' });
  for (const answers of abroad) expect(answers).toEqual(inShop);
});
