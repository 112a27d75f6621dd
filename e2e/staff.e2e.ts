/*
 * Tests the staff editor and the list of positions in a real browser, with one shop for all tests.
 * People, schedules and attendance are mostly prepared by direct requests, and then the page
 * changes them. The first test does the whole entry by hand and compares the stored person at the
 * end. The next two give somebody a day of work first, because a change of hours then also
 * concerns pay and has to be confirmed.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('an owner can add a staff member, then their hours and pay in the same dialog', async () => {
  const owner = await open.shop.signedIn('admin', { isMainAdmin: true });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Admin' }).click();
  await page.getByRole('button', { name: '+ Add User' }).click();
  const editor = page.getByRole('dialog');
  // Typed without a click, so this also checks that the name field has the focus when the dialog
  // opens.
  await page.keyboard.type('Ana Cruz');
  // A birthday in "85" is in 1985, not in 2085.
  await editor.getByLabel('Birthday').focus();
  await page.keyboard.type('091585', { delay: 90 });
  await editor.getByLabel('Username').fill('ana');
  // Three characters are one too few. The four in the second attempt are just enough.
  await editor.getByPlaceholder('Min. 4 characters').fill('abc');
  await page.keyboard.press('Enter');
  await editor.getByText('Password is required (minimum 4 characters).').waitFor();
  await editor.getByPlaceholder('Min. 4 characters').fill('abcd');
  await editor.getByLabel('Position').selectOption('Cashier');
  await editor.getByLabel('Pay Type').selectOption('Per Month');
  await editor.getByRole('button', { name: 'Create' }).click();
  // The dialog stays open after the person is created, and the schedule and pay adjustments below
  // are added in it.
  await editor.getByText('Staff “Ana Cruz” created.').waitFor();

  await editor.getByRole('button', { name: '+ Add Schedule 1' }).click();
  const slot = editor.getByRole('group', { name: 'Schedule 1' });
  await slot.getByRole('button', { name: 'Mon' }).click();
  await slot.getByLabel('Clock In').first().click();
  await page.keyboard.type('2200', { delay: 60 });
  await slot.getByLabel('Clock Out').first().click();
  await page.keyboard.type('1800', { delay: 60 });
  // A double click selects the whole time, not only the part before the colon.
  await slot.getByLabel('Clock Out').first().dblclick();
  await page.keyboard.type('0600', { delay: 60 });
  // 06:00 is earlier than the start at 22:00, so the shift ends on the following day.
  await slot.getByText('+1 day').waitFor();
  // Saving the person must not discard a part that has its own save button.
  await editor.getByRole('button', { name: 'Update' }).click({ force: true });
  await editor.getByText('Schedule 1 is not saved yet').waitFor();
  await slot.getByRole('button', { name: 'Save Schedule' }).click();
  await editor.getByText('Schedule 1 is not saved yet').waitFor({ state: 'detached' });

  await editor.getByRole('button', { name: '+ Custom' }).click();
  // A locator searches again at each use. This one fits while a single adjustment is called
  // “Custom”, so it is not used after a second one is added below.
  const item = editor.getByRole('group', { name: 'Custom' });
  await enter(item.getByLabel('Amount', { exact: true }), '500');
  await page.keyboard.press('Enter');
  await item.getByRole('button', { name: 'Save' }).waitFor({ state: 'detached' });
  const type = item.getByLabel('Amount type');
  await type.selectOption('Percentage');
  await editor.getByText('percentage amount must be 0..100').waitFor();
  // The amount of 500 is fine as a fixed sum but beyond 100 percent. After the refusal, the list
  // must show the stored type again, not the one that was chosen.
  expect(await type.inputValue()).toBe('fixed');
  await editor.getByRole('button', { name: '+ Custom' }).click();
  await editor.getByText('Pay Adjustments (2/10)').waitFor();
  // A new adjustment has its name ready to be overwritten, so typing without a click turns
  // “Custom” into “Uniform”.
  await page.keyboard.type('Uniform', { delay: 90 });
  await page.keyboard.press('Enter');
  await editor.getByRole('group', { name: 'Uniform', exact: true }).waitFor();

  await editor.getByLabel('Hire Date').focus();
  // The line break at the end presses Enter. The month comes first, so 13 is not a valid one. The
  // second attempt is typed without a click or clearing, which requires that the refused text
  // keeps the focus and gets replaced.
  await page.keyboard.type('13/1/2026\n', { delay: 90 });
  await editor.getByText('13/1/2026 is not a date.').waitFor();
  await page.keyboard.type('1/13/2026', { delay: 90 });
  await editor.getByLabel('Address').fill('27 Bonifacio Street');
  // Enter in a field saves the person. As no part is left unsaved this time, the dialog closes.
  await page.keyboard.press('Enter');
  await editor.waitFor({ state: 'detached' });
  await page.getByRole('row', { name: 'ana Ana Cruz cashier' }).waitFor();
  const ana = (await owner.get('/api/users')).body.find(({ username }: { username: string }) => username === 'ana');
  // No step above chooses a pay schedule, so “monthly_last” has to come with the monthly pay type.
  // The clock times come from Schedule 1, which was saved separately.
  expect(ana).toMatchObject({
    fullName: 'Ana Cruz',
    role: 'cashier',
    birthday: '1985-09-15',
    hireDate: '2026-01-13',
    address: '27 Bonifacio Street',
    payType: 'monthly',
    paySchedule: 'monthly_last',
    scheduledClockIn: '22:00',
    scheduledClockOut: '06:00',
  });
  // Ana signs in with the username and password entered in the dialog, in a browser session of her
  // own.
  await open.shop.browser().signIn('owner2@example.com', 'ana', 'abcd');
});

test('new hours for days already worked have to be confirmed, and Delete recommends "Terminated" instead', async () => {
  const { shop } = open;
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600', paySchedule: 'monthly_last' };
  const { user } = await shop.signedIn('staff', { fullName: 'Lina Cruz', ...hired } as never);
  const times = { morningClockIn: '08:00', morningClockOut: '17:00', afternoonClockIn: null, afternoonClockOut: null };
  const owner = await shop.signedIn();
  await owner.post('/api/user-schedules', { userId: user.id, slot: 1, name: '', daysOfWeek: '1,2,3,4,5', ...times });
  // A clock-in one minute ago gives exactly one day of work, which is the number the question must
  // name.
  const clockIn = new Date(Date.now() - 60_000).toISOString();
  await owner.post('/api/attendance', { userId: user.id, clockIn });

  const page = await open.pageOf(owner, '/users');
  const row = page.getByRole('row', { name: 'Lina Cruz' });
  await row.getByRole('button', { name: 'Edit' }).click();
  const slot = page.getByRole('group', { name: 'Schedule 1' });
  // Monday is already part of the schedule, so this click removes it: “1,2,3,4,5” becomes
  // “2,3,4,5”.
  await slot.getByRole('button', { name: 'Mon' }).click();
  await slot.getByRole('button', { name: 'Save Schedule' }).click();
  const question = page.getByRole('dialog', { name: 'Change the hours of days already worked?' });
  await question.getByText('Lina Cruz has worked 1 day since').waitFor();
  await question.getByRole('button', { name: 'Cancel' }).click();
  // Asks the server each time, because the page alone would not show whether anything was stored.
  const daysOf = async () => (await owner.get(`/api/user-schedules?userId=${user.id}`)).body[0].daysOfWeek;
  expect(await daysOf()).toBe('1,2,3,4,5');
  // Cancelling left Monday switched off in the editor, so it is enough to press the button again.
  // Another click on “Mon” would bring the day back.
  await slot.getByRole('button', { name: 'Save Schedule' }).click();
  await question.getByRole('button', { name: 'Save Schedule' }).click();
  await question.waitFor({ state: 'detached' });
  expect(await daysOf()).toBe('2,3,4,5');
  await page.keyboard.press('Escape');
  await row.getByRole('button', { name: 'Delete' }).click();
  // The test stops at the advice and does not delete the person.
  await page.getByText('choose the status "Terminated"').waitFor();
});

test('hourly pay has no late deduction once the schedule has no times, but deleting the schedule keeps it', async () => {
  const { shop } = open;
  const hired = { createdAt: new Date('2026-01-01'), payType: 'hourly', payRate: '75', paySchedule: 'monthly_last' };
  const { user } = await shop.signedIn('staff', { fullName: 'Dodong Ramos', ...hired } as never);
  const times = { morningClockIn: '08:00', morningClockOut: '17:00', afternoonClockIn: null, afternoonClockOut: null };
  const owner = await shop.signedIn();
  // The schedule covers all seven days, so the clock-in below falls on a working day whenever the
  // test runs.
  await owner.post('/api/user-schedules', {
    userId: user.id,
    slot: 1,
    name: '',
    daysOfWeek: '0,1,2,3,4,5,6',
    ...times,
  });
  await owner.post('/api/attendance', { userId: user.id, clockIn: new Date(Date.now() - 60_000).toISOString() });

  const page = await open.pageOf(owner, '/users');
  await page.getByRole('row', { name: 'Dodong Ramos' }).getByRole('button', { name: 'Edit' }).click();
  // This notice stands for the late deduction: it must be there at the start and disappear only at
  // the end, once the times are gone.
  const onTop = page.getByText('the late deduction is taken too');
  await onTop.waitFor();
  const slot = page.getByRole('group', { name: 'Schedule 1' });
  await slot.getByRole('button', { name: 'Delete' }).click();
  await page.getByText('the hours of Schedule 1 still apply').waitFor();
  // The editor behind the question may have a button of the same name, so the last one is taken.
  // The schedule stays as it was and can be edited next.
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  // The schedule has only its first pair of times filled in, so clearing these two fields leaves
  // it with days but no hours.
  for (const field of ['Clock In', 'Clock Out']) {
    await slot.getByLabel(field).first().click();
    await page.keyboard.press('Backspace');
  }
  await slot.getByRole('button', { name: 'Save Schedule' }).click();
  const question = page.getByRole('dialog', { name: 'Change the hours of days already worked?' });
  await question.getByText('Late and undertime deductions for these days are removed.').waitFor();
  await question.getByRole('button', { name: 'Save Schedule' }).click();
  await onTop.waitFor({ state: 'detached' });
});

test('a position with a name that exists already is refused in its dialog', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/users');
  await page.getByRole('button', { name: '+ Add User' }).click();
  await page.getByRole('button', { name: 'Settings → Positions' }).click();
  const add = page.getByRole('button', { name: '+ Add Position' });
  // Focus on this button is what lets the Enter below open the dialog, so the test must not press
  // it earlier.
  await expect.poll(() => add.evaluate((button) => button === document.activeElement)).toBe(true);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog', { name: 'Add Position' }).waitFor();
  await page.keyboard.type('cashier');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Create' }).click();
  await dialog.getByText('A position with this name already exists.').waitFor();
  // The refusal leaves the dialog open, and a different name can be entered in the same place.
  await dialog.getByLabel('Name').fill('Bagger');
  await dialog.getByRole('button', { name: 'Create' }).click();
  await dialog.waitFor({ state: 'detached' });
  // A position just created cannot sell yet; the text expected below appears after this click.
  await page.getByRole('row', { name: 'Bagger' }).getByRole('checkbox').click();
  await page.getByRole('row', { name: 'Bagger' }).getByText('Can sell').waitFor();
});
