import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, calendarAt, formatLocalDate, startOfDay, todayLocalDate } from '../src/domain/dates.ts';
import { formatShortDay } from '../src/domain/period.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a cashier asks for leave on the phone, and the owner approves it', async () => {
  const owner = await open.shop.signedIn('admin', { fullName: 'Carmen Cruz' });
  const ana = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes', hireDate: '2020-01-15' });
  const phone = await open.pageOf(ana, '/attendance', { viewport: { width: 390, height: 844 } });
  const { year, month } = calendarAt();
  const secondDay = formatLocalDate(startOfDay(year, month + 1, 11));
  for (const [label, day] of [
    ['Start Date', / 10, /],
    ['End Date', / 12, /],
  ] as const) {
    await phone.getByLabel(label).click();
    await phone.getByRole('button', { name: 'Next month' }).click();
    await phone.getByRole('button', { name: day }).click();
  }
  await phone.getByText('Requesting 3 days · balance').waitFor();
  await phone.getByLabel('Reason').fill('Family visit');
  await phone.getByRole('button', { name: 'Submit Request' }).click();
  await phone.getByRole('row', { name: 'Ana Reyes' }).getByText('PENDING').waitFor();
  await phone.getByRole('button', { name: 'Edit' }).click();
  await phone.getByLabel('Reason').fill('Family visit in Iloilo');
  await phone.getByRole('button', { name: 'Save Changes' }).click();
  await phone.getByText('Changes saved.').waitFor();

  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const { user } = ana;
  await owner.post('/api/leave-balance/adjust', { userId: user.id, days: -1000 });
  await page.getByRole('table', { name: 'Requests' }).getByRole('button', { name: 'View' }).click();
  const details = page.getByRole('dialog', { name: 'Request Details' });
  await details.getByRole('button', { name: 'Approve' }).click();
  await details.getByText('Cannot approve').waitFor();
  await details.getByRole('button', { name: 'Close' }).click();
  await owner.post('/api/leave-balance/adjust', { userId: user.id, days: 1000 });
  const queue = page.getByRole('table', { name: 'Approvals Queue' });
  await queue.getByRole('row', { name: 'Family visit' }).getByRole('button', { name: 'Approve' }).click();
  await page.getByText('No pending requests.').waitFor();
  await page
    .getByRole('table', { name: 'Leave Balances' })
    .getByRole('row', { name: 'Ana Reyes' })
    .getByText('-3')
    .waitFor();
  await phone.getByText('APPROVED').waitFor();

  await page.getByRole('tab', { name: 'Schedules' }).click();
  await page.getByLabel('Staff').selectOption('Ana Reyes (cashier)');
  await enter(page.getByLabel('Date'), secondDay);
  await page.getByRole('button', { name: 'Save Override' }).click();
  await page.getByText('This date is a leave day, so nothing was changed.').waitFor();
  await page.getByRole('row', { name: secondDay }).getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('row', { name: secondDay }).waitFor({ state: 'detached' });
});

test('approving leave says which of its days are already paid, even if an earlier pay was not marked', async () => {
  const owner = await open.shop.signedIn();
  const hired = { hireDate: '2020-01-15', createdAt: new Date('2020-01-15'), paySchedule: 'daily' } as const;
  const pay = { payType: 'daily', payRate: '600' } as const;
  const { user } = await open.shop.signedIn('cashier', { fullName: 'Gina Go', ...hired, ...pay });
  const [first = '', second = '', third = ''] = [-4, -3, -2].map((days) => addDays(todayLocalDate(), days));
  for (const day of [second, third]) {
    const period = { userId: user.id, periodStartBucket: day, periodEndBucket: day };
    await owner.post('/api/attendance/payroll/mark-paid', period);
  }
  const leave = { type: 'leave', leaveKind: 'paid', targetDate: first, endDate: third, reason: 'Flu' };
  await owner.post('/api/attendance-requests', { userId: user.id, ...leave });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const queue = page.getByRole('table', { name: 'Approvals Queue' });
  await queue.getByRole('row', { name: 'Gina Go' }).getByRole('button', { name: 'Approve' }).click();
  const paidDays = `from ${formatShortDay(second)} to ${formatShortDay(third)}`;
  await page.getByText(`Gina Go was already paid ${paidDays}. Add the leave for these days`).waitFor();
});

test('choosing the staff member keeps the hours that were typed for an overtime request', async () => {
  const owner = await open.shop.signedIn();
  const until = (scheduledClockOut: string) => ({ scheduledClockIn: '08:00', scheduledClockOut });
  await open.shop.signedIn('cashier', { fullName: 'Dina Sy', ...until('17:00') });
  const { user: eli } = await open.shop.signedIn('cashier', { fullName: 'Eli Tan', ...until('15:00') });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const [staff, hours] = [page.getByLabel('For Staff'), page.getByLabel('Hours')];
  await staff.selectOption('Dina Sy (cashier)');
  await enter(page.getByLabel('Target Date'), '2026-12-21');
  await enter(page.getByLabel('OT End Time'), '19:30');
  await expect.poll(() => hours.inputValue()).toBe('2.50');
  await page.getByRole('button', { name: 'Submit Request' }).click();
  await expect.poll(() => hours.inputValue()).toBe('');
  await enter(hours, '1');
  await staff.selectOption('Eli Tan (cashier)');
  await page.getByText('Schedule ends at 15:00').waitFor();
  await page.getByRole('button', { name: 'Submit Request' }).click();
  await page.getByRole('row', { name: 'Eli Tan' }).first().waitFor();
  const { body } = await owner.get('/api/attendance-requests');
  expect(body).toContainEqual(expect.objectContaining({ requesterUserId: eli.id, hoursDecimal: '1.00' }));
});

test('a manual time entry made abroad is filled in from the schedule, in the shop’s time zone', async () => {
  const owner = await open.shop.signedIn();
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600', paySchedule: 'daily' } as const;
  const { user } = await open.shop.signedIn('cashier', { fullName: 'Ben Cruz', ...hired });
  const markPaid = (userId: number, day: string) =>
    owner.post('/api/attendance/payroll/mark-paid', { userId, periodStartBucket: day, periodEndBucket: day });
  const day = addDays(todayLocalDate(), -2);
  await markPaid(user.id, day);
  // Lea forgot to clock out, so her pay for that day can still change.
  const lea = await open.shop.signedIn('staff', { fullName: 'Lea Uy', ...hired, payType: 'hourly' });
  await owner.post('/api/attendance', { userId: lea.user.id, clockIn: `${day}T08:00` });
  await markPaid(lea.user.id, day);
  const hours = {
    morningClockIn: '08:00',
    morningClockOut: '12:00',
    afternoonClockIn: '13:00',
    afternoonClockOut: '17:00',
  };
  const weekday = String(new Date(day).getUTCDay());
  await owner.post('/api/user-schedules', { userId: user.id, slot: 1, daysOfWeek: weekday, ...hours });
  const page = await open.pageOf(owner, '/attendance', { timezoneId: 'Asia/Dubai' });
  await page.getByRole('button', { name: '+ Manual Entry' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Staff').selectOption('Lea Uy');
  await enter(dialog.getByLabel('Date'), day);
  await dialog.getByText('If the payslip then shows more than was paid').waitFor();
  await dialog.getByLabel('Staff').selectOption('Ben Cruz');
  await dialog.getByText('This period is paid.').first().waitFor();
  const second = dialog.getByRole('group', { name: 'Segment 2' });
  await expect.poll(() => second.getByLabel('Clock Out').inputValue()).toBe('17:00');
  await enter(second.getByLabel('Clock Out'), '25:00');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Save Entry' }).press('Enter');
  await dialog.getByText('Invalid clock-out time').waitFor();
  await enter(second.getByLabel('Clock Out'), '5:30 PM');
  await dialog.getByRole('button', { name: 'Save Entry' }).click();
  await dialog.waitFor({ state: 'detached' });
  const { body } = await owner.get(`/api/attendance?userId=${user.id}`);
  expect(body).toMatchObject([
    { clockIn: `${day}T05:00:00.000Z`, clockOut: `${day}T09:30:00.000Z` },
    { clockIn: `${day}T00:00:00.000Z`, clockOut: `${day}T04:00:00.000Z` },
  ]);
});

test('shifts that the owner ends or deletes change on the phone of the person who worked them', async () => {
  const owner = await open.shop.signedIn();
  const mara = await open.shop.signedIn('staff', { fullName: 'Mara Lim', payType: 'hourly', payRate: '80' });
  await mara.post('/api/attendance/clock-in');
  const page = await open.pageOf(owner, '/attendance');
  const onDuty = page.getByRole('table', { name: 'On Duty Now' }).getByRole('row', { name: 'Mara Lim' });
  await onDuty.getByRole('button', { name: 'Clock Out' }).click();
  await onDuty.waitFor({ state: 'detached' });

  await mara.post('/api/attendance/clock-in');
  const log = page.getByRole('treegrid', { name: 'Attendance Log' });
  await log.getByRole('row', { name: 'Mara Lim' }).getByText('2 shifts').click();
  await log.getByRole('row', { name: 'shift 2' }).getByRole('button', { name: 'Del' }).click();
  await page
    .getByRole('dialog', { name: 'Delete shift 2 for Mara Lim' })
    .getByRole('button', { name: 'Delete' })
    .click();
  await log.getByRole('row', { name: 'Mara Lim' }).getByText('completed').waitFor();

  const phone = await open.pageOf(mara, '/attendance', { viewport: { width: 390, height: 844 } });
  await phone.getByRole('tab', { name: 'My Info' }).click();
  await phone.getByRole('table', { name: 'Recent Clock Activity' }).getByText('0.00').waitFor();
});

test('editing a time record keeps a clock-out made in the meantime, and a night shift ends on the next day', async () => {
  const owner = await open.shop.signedIn();
  const lea = await open.shop.signedIn('staff', { fullName: 'Lea Santos' });
  const { body: record } = await lea.post('/api/attendance/clock-in');
  const page = await open.pageOf(owner, '/attendance');
  const log = page.getByRole('treegrid', { name: 'Attendance Log' });
  const edit = () => log.getByRole('row', { name: 'Lea Santos' }).getByRole('button', { name: 'Edit' }).click();
  const dialog = page.getByRole('dialog', { name: 'Edit Attendance' });
  const [firstDay, start] = [dialog.getByLabel('Clock In', { exact: true }), dialog.getByLabel('Time').first()];
  const [lastDay, end] = [dialog.getByLabel('Clock Out', { exact: true }), dialog.getByLabel('Time').last()];
  const save = () => dialog.getByRole('button', { name: 'Save Changes' }).click();
  const stored = async () => (await owner.get(`/api/attendance?userId=${lea.user.id}`)).body[0];

  await edit();
  await dialog.getByLabel('Notes').fill('Covered for Ana');
  await lea.post(`/api/attendance/${record.id}/clock-out`);
  await expect.poll(() => end.inputValue()).not.toBe('');
  await save();
  await dialog.waitFor({ state: 'detached' });
  expect(await stored()).toMatchObject({ notes: 'Covered for Ana', clockOut: expect.any(String) });

  await owner.put(`/api/attendance/${record.id}`, { clockOut: null });
  await edit();
  await enter(firstDay, '2026-12-21');
  await enter(start, '22:00');
  await expect.poll(() => end.inputValue()).toBe('');
  await enter(end, '06:00');
  expect(await lastDay.inputValue()).toBe('2026-12-22');
  await enter(lastDay, '2026-12-21');
  await dialog.getByRole('button', { name: 'Save Changes' }).press('Enter');
  await dialog.getByText('The clock-out must be after the clock-in.').waitFor();
  await enter(lastDay, '2026-12-22');
  await save();
  await dialog.waitFor({ state: 'detached' });
  expect(await stored()).toMatchObject({ durationMinutes: 480, notes: 'Covered for Ana' });
});

test('a pending request names somebody who has left since', async () => {
  const owner = await open.shop.signedIn();
  const { user } = await open.shop.signedIn('cashier', { fullName: 'Lito Ramos' });
  const overtime = { type: 'overtime', targetDate: todayLocalDate(), hoursDecimal: 2, otMode: 'post' };
  await owner.post('/api/attendance-requests', { userId: user.id, ...overtime });
  await owner.put(`/api/users/${user.id}`, { employmentStatus: 'terminated' });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  await page.getByRole('table', { name: 'Approvals Queue' }).getByRole('row', { name: 'Lito Ramos' }).waitFor();
});
