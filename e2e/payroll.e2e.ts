/*
 * Follows pay from attendance to payslip in the browser: advances, paid marks, late policy, cash
 * shortages, and what is owed to people for past periods. The tests prepare people, registers and
 * records through the API or the database, then check what owners, managers and staff see on their
 * pages. Several pages often stay open at once, and a change made on one has to show up on
 * another. Most tests share one shop and give their people different names to find their rows.
 * Tests that depend on who is on the payroll open a shop of their own.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { attendanceRecordsTable } from '../src/database/schema/index.ts';
import { addDays, calendarAt, formatLocalDate, startOfDay } from '../src/domain/dates.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the owner gives an advance, looks at the payslip and marks the pay as paid', async () => {
  const { shop } = open;
  const owner = await shop.signedIn('admin', { fullName: 'Carmen Cruz' });
  // With a daily schedule each day is a pay period of its own, so the period holds just today's
  // ₱600.
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600', paySchedule: 'daily' } as const;
  const ana = await shop.signedIn('cashier', { fullName: 'Ana Reyes', ...hired });
  const today = formatLocalDate();
  // Clocked in a minute ago and not clocked out. The payroll below counts this open record as one
  // full day.
  const clockIn = new Date(Date.now() - 60_000);
  const record = { orvekAccountId: shop.orvekAccountId, userId: ana.user.id, userName: 'Ana Reyes', dayBucket: today };
  await shop.db.insert(attendanceRecordsTable).values({ ...record, syncId: crypto.randomUUID(), clockIn });

  // This page stays open in a phone's size while the owner works. Further down it must show the
  // new pay without a reload.
  const own = await open.pageOf(ana, '/attendance', { viewport: { width: 390, height: 844 } });
  await own.getByRole('tab', { name: 'My Info' }).click();
  await own.getByText('₱600.00').waitFor();

  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Payroll' }).click();
  const payroll = page.getByRole('region', { name: 'Payroll' });
  await payroll.getByRole('row', { name: 'Total payable this period: ₱600.00' }).waitFor();
  await page.getByRole('button', { name: 'Pay Adjustments' }).click();
  await page.getByLabel('Staff', { exact: true }).selectOption('Ana Reyes');
  await page.getByRole('button', { name: 'Cash Advance', exact: true }).click();
  // After a date is typed, the page asks whether that day is paid, and the answer renders it again.
  await page.route('**/api/attendance/payroll?*', async (route) => {
    // The answer comes 60 ms late and the keys below are 90 ms apart, so the page renders again
    // while the date is still being typed.
    await new Promise((resolve) => setTimeout(resolve, 60));
    await route.continue();
  });
  await enter(page.getByLabel('Amount'), '250');
  const date = page.getByLabel('Date', { exact: true });
  // A second Enter doesn't save what the first one refused.
  await date.focus();
  // There is no month 13, so the first Enter is refused. Each \n is typed as an Enter.
  await page.keyboard.type('13/1/2026\n\n', { delay: 90 });
  // Goes to another day first, so that typing today is a change, too. The typed date must survive
  // the new rendering.
  for (const day of ['2027-01-31', today]) {
    await enter(date, day);
    await expect.poll(() => date.inputValue()).toBe(day);
  }
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  // 600 − 250 = 350. If one of the refused Enters had saved the advance as well, the total would
  // be lower.
  await payroll.getByRole('row', { name: 'Total payable this period: ₱350.00' }).waitFor();
  await own.getByText('₱350.00').waitFor();

  await payroll.getByRole('button', { name: 'Payslip' }).click();
  const dialog = page.getByRole('dialog', { name: 'Payslip — Ana Reyes' });
  const paper = dialog.frameLocator('iframe');
  // The pattern stops at the bracket, so the test does not depend on what is printed after it.
  await paper.getByText(/^Cash Advance \(/).waitFor();
  await dialog.getByLabel('Paper').selectOption('58mm');
  await paper.getByText('Regular pay (1 full + 0 half × ₱600.00)').waitFor();
  await dialog.getByRole('button', { name: 'Close' }).click();

  // From here on the period counts as paid with ₱350, and later changes must not alter that
  // amount.
  await payroll.getByLabel('Ana Reyes: paid').check();
  await page
    .getByText(/^This period ends on .* If the payslip then shows more than was paid, pay the difference separately\.$/)
    .waitFor();
  await payroll.getByTitle('Paid by Carmen Cruz').waitFor();
  // A bonus after the payment raises what is payable to 600 − 250 + 50 = 400, while the line still
  // says that 350 was paid.
  const bonus = { userId: ana.user.id, effectiveDate: today, name: 'Bonus', kind: 'addition', amount: 50 };
  await owner.post('/api/pay-period-adjustments', bonus);
  await payroll.getByRole('row', { name: 'Total payable this period: ₱400.00' }).waitFor();
  await payroll.getByText('paid ₱350.00').waitFor();
  await page.getByText('This period is paid. Choose a date in the next one.').waitFor();
  await payroll.getByRole('button', { name: 'Time Record' }).click();
  const timeRecord = page.frameLocator('iframe');
  await timeRecord.getByText('OFFICIAL TIME RECORD').waitFor();
  // The time record is a paper about hours, so no amount of money may appear on it.
  expect(await timeRecord.locator('body').innerText()).not.toContain('₱');
});

test('an owner can turn the late deduction off and print the schedules', async () => {
  const owner = await open.shop.signedIn();
  const { user } = await open.shop.signedIn('staff', { fullName: 'Ramon Villa' });
  // A schedule for the morning alone: the afternoon has no times.
  const hours = { morningClockIn: '08:00', morningClockOut: '12:00', afternoonClockIn: null, afternoonClockOut: null };
  // The days are stored as numbers, and 1,3,5 is printed as Mon Wed Fri. The empty name is printed
  // as Schedule 2, after the slot.
  await owner.post('/api/user-schedules', { userId: user.id, slot: 2, name: '', daysOfWeek: '1,3,5', ...hours });
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Admin' }).click();
  // A multiplier of 0 switches the deduction off.
  await enter(page.getByLabel('Late Multiplier'), '0');
  await page.getByText('Late deduction is OFF.').waitFor();
  // 25 is above the limit of this field, so the text already counts with 20.
  await enter(page.getByLabel('Undertime Multiplier'), '25');
  await page.getByText('Currently: 20× early clock-out.').waitFor();
  await page.getByRole('button', { name: 'Save Policy' }).click();
  await page.getByRole('button', { name: '✓ Saved!' }).waitFor();
  // After a reload the text can come only from the saved policy, not from what was typed.
  await page.reload();
  await page.getByText('Late deduction is OFF.').waitFor();

  await page.getByRole('button', { name: 'Print Schedules' }).click();
  await page
    .frameLocator('iframe')
    .getByRole('row', { name: 'Ramon Villa Staff Schedule 2 Mon Wed Fri 08:00' })
    .waitFor();
});

test('a number above the limit is lowered only when its field is left, not between two digits', async () => {
  const owner = await open.shop.signedIn();
  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Admin' }).click();
  const overtime = page.getByLabel('Default Overtime Multiplier');
  // The limit is 5, so already 13 is too high. Lowering it at that moment would spoil what is
  // typed next.
  await enter(overtime, '130');
  expect(await overtime.inputValue()).toBe('130');
  // The click takes the focus out of the field, which lowers 130 to 5. The same click then has to
  // save the 5, not the 130.
  await page.getByRole('button', { name: 'Save Policy' }).click();
  await page.getByText('130 is too high. The highest number here is 5.').waitFor();
  expect(await overtime.inputValue()).toBe('5');
  await page.getByRole('button', { name: '✓ Saved!' }).waitFor();
  expect((await owner.get('/api/settings')).body.defaultOtMultiplier).toBe(5);
});

test('a manager can propose to deduct a shortage from the pay, and the owner can split it', async () => {
  const { shop } = open;
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600' } as const;
  const cashier = await shop.signedIn('cashier', { fullName: 'Ben Cruz', ...hired, paySchedule: 'kinsenas' });
  const fund = await cashier.post('/api/cash-funds/open', { openAmount: 500, deviceId: cashier.deviceId });
  // A negative variance is a shortage, here ₱100. The amount comes from the snapshot of the
  // report.
  const report = { cashFundId: fund.body.id, snapshot: { variance: -100 }, htmlReport: '<p>' };
  await cashier.post('/api/closing-reports', report);

  const manager = await open.pageOf(await shop.signedIn('manager'), '/attendance');
  await manager.getByRole('tab', { name: 'Requests' }).click();
  const shortages = manager.getByRole('region', { name: 'Cash Shortages' });
  await shortages.getByRole('button', { name: '→ Propose Deduction' }).click();
  // The search is limited to the dialog, because the button in the table has the same words in its
  // name.
  await manager.getByRole('dialog').getByRole('button', { name: 'Propose Deduction' }).click();
  await shortages.getByText('Deduction pending').waitFor();

  const admin = await shop.signedIn();
  const { body } = await admin.get(`/api/attendance/payroll?userId=${cashier.user.id}`);
  // The payroll line from the server is sent back as it is, with paid set. The deduction is still
  // pending, so it now comes too late for this period.
  await admin.post('/api/attendance/payroll/mark-paid', { ...body.items[0], paid: true });
  const owner = await open.pageOf(admin, '/attendance');
  await owner.getByRole('tab', { name: 'Requests' }).click();
  const isTooLate = owner.getByText('Already paid: press Delay');
  await isTooLate.waitFor();
  // Moves the deduction past the paid period. The hint disappears once that has happened.
  await owner.getByRole('button', { name: 'Delay', exact: true }).click();
  await isTooLate.waitFor({ state: 'detached' });
  await owner.getByRole('button', { name: 'Split…' }).click();
  const periods = owner.getByLabel('Number of payroll periods');
  // A deduction can be split into 12 periods at most, so 20 is offered as 12.
  await enter(periods, '20');
  await owner.getByRole('button', { name: 'Approve — Split into 12' }).waitFor();
  await enter(periods, '3');
  // 100 ÷ 3 = 33.33, which is why the page marks the amount as approximate.
  await owner.getByText('≈ ₱33.33 per period').waitFor();
  await owner.getByRole('button', { name: 'Approve — Split into 3' }).click();
  await owner.getByText('No pending shortage-deduction proposals.').waitFor();
  // This is still the manager's page, which has to learn of the owner's approval by itself.
  await shortages.getByText('Deduction approved').waitFor();
});

test('nobody pays for an expense that was typed wrong and corrected after the close', async () => {
  const { shop } = open;
  const owner = await shop.signedIn();
  const cashier = await shop.signedIn('cashier', { fullName: 'Lea Santos', paySchedule: 'kinsenas' });
  const { body: fund } = await cashier.post('/api/cash-funds/open', { openAmount: 2000, deviceId: cashier.deviceId });
  const url = `/api/cash-funds/${fund.id}`;
  // The expense was really ₱993 but was typed as 85, and the difference of 908 is the shortage at
  // the close.
  const typed = { amount: 85, category: 'Supplies', salesInvoiceNumber: '0' };
  const [expense] = (await cashier.post(`${url}/expense`, typed)).body.adjustments;
  // The snapshot keeps the entry as it was at the close. A later correction can be measured
  // against it.
  const expenseEntries = [{ ...expense, paymentSource: 'cash' }];
  const snapshot = { variance: -908, ewalletVariance: 143, expenseEntries };
  const report = await cashier.post('/api/closing-reports', { cashFundId: fund.id, snapshot, htmlReport: '<p>' });
  await owner.post('/api/shortage-deductions', { closingReportId: report.body.id });
  // An entry is addressed by its time. The amounts used below are the full new amounts, not
  // differences.
  const correct = (amount: number) => owner.put(`${url}/adjustments/${expense.time}`, { amount });

  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const proposal = page
    .getByRole('table', { name: 'Cash Shortage Deductions' })
    .getByRole('row', { name: 'Lea Santos' });
  await proposal.getByText('The e-wallets were over by ₱143.00. Was an e-wallet payment entered as cash?').waitFor();
  expect(await proposal.getByText('corrected').count()).toBe(0);
  // The remaining shortage is less than the smallest coin.
  await correct(992.97);
  await proposal.getByText('Entries were corrected after the close. The shortage is now ₱0.00. Decline it.').waitFor();
  // 850 − 85 = 765 leaves 908 − 765 = 143. The proposal still has the old amount, so it has to be
  // declined and made again.
  await correct(850);
  await proposal.getByText('The shortage is now ₱143.00. Decline it, then propose it again.').waitFor();
  await proposal.getByRole('button', { name: 'Decline' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Decline' }).click();

  const shortage = page.getByRole('table', { name: 'Cash Shortages' }).getByRole('row', { name: 'Lea Santos' });
  const dashboard = await open.pageOf(owner, '/dashboard');
  await dashboard.getByRole('button', { name: /Cash Shortages/ }).click();
  // The dashboard lists the same shortage as the attendance page. Both pages stay open, and each
  // correction has to reach both.
  const listed = dashboard.getByRole('table', { name: 'Cash Shortages' }).getByRole('row', { name: 'Lea Santos' });
  await listed.getByText('The shortage is now ₱143.00.').waitFor();
  await listed.getByRole('button', { name: '✓ Mark Paid' }).waitFor();
  // Nothing is missing any more, so the button says Settle: nobody has paid anything.
  await correct(993);
  await listed.getByRole('button', { name: '✓ Settle' }).click();
  // The dialog still names the ₱908 of the close, although the corrected shortage is 0.
  const settling = dashboard.getByRole('dialog', { name: 'Settle ₱908.00 shortage for Lea Santos?' });
  await settling.getByRole('button', { name: 'Cancel' }).click();
  // Back to a remaining shortage of 143, so that there is something to propose again.
  await correct(850);
  await shortage.getByText('The shortage is now ₱143.00.').waitFor();
  await shortage.getByRole('button', { name: '→ Propose Deduction' }).click();
  const dialog = page.getByRole('dialog', { name: 'Propose ₱143.00 shortage for Lea Santos' });
  await dialog.getByText('Entries were corrected after the close. The shortage is now ₱143.00.').waitFor();
  await dialog.getByRole('button', { name: 'Propose Deduction' }).click();
  // The new proposal asks for 143, not for the 908 of the report.
  await proposal.getByText('₱143.00', { exact: true }).waitFor();

  // The deduction is approved, and only then does somebody find the rest of the wrong entry.
  await proposal.getByRole('button', { name: 'Approve' }).click();
  await shortage.getByText('Deduction approved').waitFor();
  // As long as the deduction matches the shortage, there is no advice to delete it.
  expect(await shortage.getByText('An admin can delete').count()).toBe(0);
  // 993 − 85 = 908 explains the whole shortage, but ₱143 is already set to be taken from the pay.
  await correct(993);
  const wayBack = shortage.getByText(
    /The shortage is now ₱0\.00\. An admin can delete the deduction of [\d-]+ under Attendance → Payroll → Pay Adjustments\. If that pay was already given, pay the difference separately\.$/,
  );
  await wayBack.waitFor();
  await listed.getByText('An admin can delete the deduction').waitFor();
  // The approval has created this pay adjustment. Deleting it takes the advice away, while the
  // corrected shortage of 0 stays on view.
  const [adjustment] = (await owner.get(`/api/pay-period-adjustments?userId=${cashier.user.id}`)).body;
  await owner.delete(`/api/pay-period-adjustments/${adjustment.id}`);
  await wayBack.waitFor({ state: 'detached' });
  await shortage.getByText('The shortage is now ₱0.00.').waitFor();
});

test('a shortage says how much of the cash sales was refunded or voided after the close', async () => {
  const { shop } = open;
  const owner = await shop.signedIn();
  const ewalletAccounts = [{ id: 'counter', label: 'Counter', provider: 'GCash' }];
  await owner.put('/api/settings', { ewalletAccounts });
  const cashier = await shop.signedIn('cashier', { fullName: 'Nora Lim', paySchedule: 'kinsenas' });
  const { deviceId } = cashier;
  const ewalletOpenings = [{ accountId: 'counter', openAmount: 0 }];
  const { body: fund } = await cashier.post('/api/cash-funds/open', { openAmount: 500, ewalletOpenings, deviceId });
  // Sells one item and returns the id of the order. The caller says how it was paid.
  const sell = async (price: number, paid: object) => {
    const items = [{ productName: 'Rice', quantity: 1, unitPrice: price, subtotal: price }];
    return (await cashier.post('/api/orders', { deviceId, items, subtotal: price, total: price, ...paid })).body.id;
  };
  // The three prices differ, so the amount in the message tells which of the sales it counts.
  const other = await sell(480, { cashReceived: 480 });
  const byCash = await sell(495, { cashReceived: 495 });
  const byWallet = await sell(500, { paymentMethod: 'ewallet', ewalletAccountSyncId: 'counter', ewalletRef: '1' });
  const report = { snapshot: { variance: -500 }, htmlReport: '<p>' };
  await cashier.post(`/api/cash-funds/${fund.id}/close`, { closeAmount: 495, report });

  const page = await open.pageOf(owner, '/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const rowOf = (table: string) => page.getByRole('table', { name: table }).getByRole('row', { name: 'Nora Lim' });
  const shortage = rowOf('Cash Shortages');
  await shortage.waitFor();
  // The cashier's register is closed by now. The owner opens another one, from which money can be
  // given back.
  await owner.post('/api/cash-funds/open', { openAmount: 2000, deviceId: owner.deviceId });
  const takeBack = (id: number, refundMethod: string) =>
    owner.post(`/api/orders/${id}/refund`, { full: true, refundMethod });
  // This sale was paid by e-wallet, so its money was never expected in the drawer that closed.
  expect((await takeBack(byWallet, 'cash')).status).toBe(200);
  expect((await owner.post(`/api/orders/${other}/void`, {})).status).toBe(200);
  // Just the 480 of the voided cash sale. With the e-wallet sale it would be 980.
  await shortage.getByText("₱480.00 of this register's cash sales were refunded or voided later").waitFor();
  // This refund hands out no money, because the sale was entered twice but paid once.
  expect((await takeBack(byCash, 'none')).status).toBe(200);
  // The message now names the 495 that was refunded without handing out money, not 480 + 495 =
  // 975, and it adds the question about a double entry.
  const question = "₱495.00 of this register's cash sales were refunded or voided later. Was a sale entered twice?";
  await shortage.getByText(question).waitFor();
  await shortage.getByRole('button', { name: '→ Propose Deduction' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByText(question).waitFor();
  await dialog.getByRole('button', { name: 'Propose Deduction' }).click();
  // The owner sees the same question in the list of shortages, in the dialog and in the proposal,
  // so it is still there when deciding.
  await rowOf('Cash Shortage Deductions').getByText(question).waitFor();
});

test('somebody who left last month still has a payslip that can be corrected, and cannot be paid twice', async () => {
  // Use a new shop, because the people of the other tests would be on the payroll, too.
  const open = await openShop();
  // Closes this shop even if the test fails. The afterAll above closes the shared one, which the
  // local name hides here.
  onTestFinished(() => open.close());
  const { shop } = open;
  const { year, month } = calendarAt();
  // Counts hours from the start of a day: lastMonth(9, 17) is 17 hours after the 9th of last month
  // began.
  const lastMonth = (day: number, hour: number) =>
    new Date(startOfDay(year, month - 1, day).getTime() + hour * 3_600_000);
  const rosa = await shop.signedIn('admin', { fullName: 'Rosa Diaz' });
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '500' } as const;
  const { user } = await shop.signedIn('cashier', { fullName: 'Lito Ramos', ...hired });
  await rosa.post('/api/attendance', { userId: user.id, clockIn: lastMonth(9, 8), clockOut: lastMonth(9, 17) });
  // He leaves on the day after his one day of work, so last month still owes him ₱500 and this
  // month nothing.
  await rosa.put(`/api/users/${user.id}`, { employmentStatus: 'terminated', terminatedAt: lastMonth(10, 8) });

  // Playwright's tap needs a page with touch.
  const phone = await open.pageOf(rosa, '/attendance', { viewport: { width: 390, height: 844 }, hasTouch: true });
  await phone.getByRole('tab', { name: 'Payroll' }).tap();
  await phone.getByRole('button', { name: 'Pay Adjustments' }).tap();
  await phone.getByLabel('Staff', { exact: true }).tap();
  // Somebody who has left is offered in a group of his own, so pay can still be corrected after
  // the last day.
  await phone.getByRole('group', { name: 'Former staff' }).getByRole('option', { name: 'Lito Ramos' }).tap();
  await phone.getByRole('button', { name: 'Breakage', exact: true }).tap();
  await enter(phone.getByLabel('Amount'), '75');
  await phone.getByRole('button', { name: 'Add', exact: true }).tap();
  await phone.getByRole('row', { name: 'Lito Ramos' }).getByText('−₱75.00').waitFor();

  // Opens the payroll and goes back one period. The message about no staff appears only while
  // nobody else is on the payroll, so this needs the new shop.
  const pageOf = async (owner: typeof rosa) => {
    const page = await open.pageOf(owner, '/attendance');
    await page.getByRole('tab', { name: 'Payroll' }).click();
    await page.getByText('No staff configured yet').waitFor();
    await page.getByRole('button', { name: '← Prev period' }).click();
    await page.getByRole('row', { name: 'Lito Ramos' }).waitFor();
    return page;
  };
  const first = await pageOf(rosa);
  // Opened before the first owner pays, so this page still shows the line as unpaid.
  const second = await pageOf(await shop.signedIn('admin', { fullName: 'Nina Lim' }));
  await first.getByRole('button', { name: 'Payslip' }).click();
  const payslip = first.getByRole('dialog', { name: 'Payslip — Lito Ramos' });
  await payslip.frameLocator('iframe').getByText('1 day × ₱500.00/day').waitFor();
  await payslip
    .frameLocator('iframe')
    .getByText(/^Breakage \(/)
    .waitFor();
  await payslip.getByRole('button', { name: 'Close' }).click();

  // Both owners look at the same line, and the second one does not receive the change of the first.
  await second.route('**/api/attendance/payroll?*', (route) => route.abort());
  await first.getByLabel('Lito Ramos: paid').check();
  await first.getByTitle('Paid by Rosa Diaz').waitFor();
  // Uses click, because check would fail when the box does not end up checked. The server refuses
  // the second payment and names who made the first.
  await second.getByLabel('Lito Ramos: paid').click();
  await second.getByText('Already paid by Rosa Diaz').waitFor();
  // Unmarking asks first, so that a slip does not undo the payment.
  await first.getByLabel('Lito Ramos: paid').click();
  const unmark = first.getByRole('dialog', { name: 'Mark Lito Ramos as not paid?' });
  await unmark.getByRole('button', { name: 'Cancel' }).click();
  await first.getByTitle('Paid by Rosa Diaz').waitFor();
  // The next period follows the whole month, not the day on which Lito left.
  await first.getByRole('button', { name: 'Next period →' }).click();
  await first.getByText('No staff configured yet').waitFor();
});

test('what is still owed for yesterday can be marked as paid under the previous period', async () => {
  // Use a new shop, because the people of the other tests would be on the payroll, too.
  const open = await openShop();
  onTestFinished(() => open.close());
  const { shop } = open;
  const owner = await shop.signedIn();
  const yesterday = addDays(formatLocalDate(), -1);
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600', paySchedule: 'daily' } as const;
  for (const fullName of ['Ana Reyes', 'Ben Cruz']) {
    // With a daily schedule, yesterday is a finished period of its own, and today belongs to the
    // next one.
    const { user } = await shop.signedIn('staff', { fullName, ...hired });
    const [clockIn, clockOut] = ['08:00', '17:00'].map((time) => `${yesterday}T${time}`);
    await owner.post('/api/attendance', { userId: user.id, clockIn, clockOut });
    // Ben's day stays wholly unpaid, while Ana is paid in part below.
    if (fullName === 'Ben Cruz') continue;
    const period = { userId: user.id, periodStartBucket: yesterday, periodEndBucket: yesterday };
    // ₱550 of the 600 was paid, so 50 is still owed to Ana.
    await owner.post('/api/attendance/payroll/mark-paid', { ...period, salary: 550 });
  }
  const page = await open.pageOf(owner, '/attendance');
  const manager = await open.pageOf(await shop.signedIn('manager'), '/attendance');
  // The owner and the manager both see what is owed, but the advice to mark it as paid is for the
  // owner alone.
  for (const screen of [page, manager]) {
    await screen.getByRole('tab', { name: 'Payroll' }).click();
    await screen.getByText(/^₱50\.00 unpaid from /).waitFor();
  }
  const hint = page.getByText('press ← Prev period and mark them as paid there');
  await hint.waitFor();
  // count does not wait, so it has a meaning only after the loop above has seen the payroll on the
  // manager's page.
  expect(await manager.getByText('press ← Prev period and mark them as paid there').count()).toBe(0);

  await page.getByRole('button', { name: '← Prev period' }).click();
  await hint.waitFor({ state: 'detached' });
  for (const name of ['Ana Reyes', 'Ben Cruz']) {
    await page.getByLabel(`${name}: paid`).click();
    // Ana's line was paid in part, so the page asks before it adds the remaining ₱50. Ben's line
    // has no earlier payment and is marked at once.
    if (name === 'Ana Reyes') {
      await page.getByText(/^₱50\.00 of .* was still unpaid\./).waitFor();
      await page.getByRole('button', { name: 'Mark as paid' }).click();
    }
    // This title appears once the line is marked, so the next step does not overtake the request.
    await page.getByRole('row', { name }).getByTitle('click to unmark').waitFor();
  }
  await page.getByRole('button', { name: 'Back to current' }).click();
  await page.getByRole('row', { name: 'Ana Reyes' }).waitFor();
  // With Ana's 50 and Ben's 600 settled, the current period must not mention old debts any more.
  expect(await page.getByText(/unpaid/).count()).toBe(0);
});
