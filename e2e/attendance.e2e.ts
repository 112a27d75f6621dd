import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a cashier asks for leave on the phone, and the owner approves it', async () => {
  const owner = await open.shop.signedIn('admin', { fullName: 'Carmen Cruz' });
  const ana = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes', hireDate: '2020-01-15' });
  const phone = await open.pageOf(ana, '/attendance', { viewport: { width: 390, height: 844 } });
  await phone.getByLabel('Start Date').fill('2026-12-28');
  await phone.getByLabel('End Date').fill('2026-12-30');
  await phone.getByText('Requesting 3 days · balance').waitFor();
  await phone.getByLabel('Reason').fill('Family visit');
  await phone.getByRole('button', { name: 'Submit Request' }).click();
  await phone.getByRole('row', { name: 'Ana Reyes' }).getByText('PENDING').waitFor();
  await phone.getByRole('button', { name: 'Edit' }).click();
  await phone.getByLabel('Reason').fill('Family visit in Iloilo');
  await phone.getByRole('button', { name: 'Save Changes' }).click();
  await phone.getByText('Changes saved.').waitFor();

  const page = await open.pageOf(owner, '/attendance');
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
  await page.getByRole('row', { name: '2026-12-29' }).getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('row', { name: '2026-12-29' }).waitFor({ state: 'detached' });
});

test('an owner enters a day that the time clock has missed: the schedule fills it in', async () => {
  const owner = await open.shop.signedIn();
  const { user } = await open.shop.signedIn('cashier', { fullName: 'Ben Cruz' });
  const hours = {
    morningClockIn: '08:00',
    morningClockOut: '12:00',
    afternoonClockIn: '13:00',
    afternoonClockOut: '17:00',
  };
  await owner.post('/api/user-schedules', { userId: user.id, slot: 1, daysOfWeek: '1', ...hours });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('button', { name: '+ Manual Entry' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Staff').selectOption('Ben Cruz');
  await dialog.getByLabel('Date').fill('2026-12-21');
  const second = dialog.getByRole('group', { name: 'Segment 2' });
  await expect.poll(() => second.getByLabel('Clock Out').inputValue()).toBe('17:00');
  await second.getByLabel('Clock Out').fill('5pm');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Save Entry' }).press('Enter');
  await dialog.getByText('Invalid clock-out time').waitFor();
  await second.getByLabel('Clock Out').fill('17:30');
  await dialog.getByRole('button', { name: 'Save Entry' }).click();
  await dialog.waitFor({ state: 'detached' });
  const { body } = await owner.get(`/api/attendance?userId=${user.id}`);
  expect(body.map(({ durationMinutes }: { durationMinutes: number }) => durationMinutes)).toEqual([270, 240]);
});
