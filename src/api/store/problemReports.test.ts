import { eq, isNull } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { orvekAccountsTable, bugReportsTable as t } from '../../database/schema/index.ts';
import { startTestPhone } from '../../phone/testing.ts';
import { PASSWORD, startTestShop, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop({ supportEmail: 'help@example.com' });
});
afterAll(() => shop.close());

const report = { title: 'No sound', description: 'The drawer opens in silence.', category: 'Bug' };

test('each report is mailed to the support address', async () => {
  const cashier = await shop.signedIn('cashier');
  expect((await cashier.post('/api/reports', report)).status).toBe(201);
  await expect.poll(shop.mails).toHaveLength(1);
  const [mail] = await shop.mails();
  expect(mail).toMatch(/^To: help@example.com\n/);
  expect(mail).toContain(report.description);
  expect(mail).toContain(`${cashier.user.fullName}, owner2@example.com`);

  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: cashier.user.username, password: PASSWORD });
  await phone.ask('POST', '/reports', { ...report, title: 'From the phone' });
  await phone.goOnline(true);
  await expect.poll(shop.mails).toHaveLength(2);
  expect((await shop.mails()).at(-1)).toContain('From the phone');
});

test('an owner without a staff login still gets one after reporting that from a phone', async () => {
  const isOurs = eq(orvekAccountsTable.id, shop.orvekAccountId);
  await shop.db.update(orvekAccountsTable).set({ staffSignedIn: false }).where(isOurs);
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/reports', { ...report, title: 'I have no username' });
  await phone.goOnline(true);
  expect(await shop.db.select().from(t).where(eq(t.title, 'I have no username'))).toHaveLength(1);
  const owner = { email: 'owner2@example.com', password: PASSWORD };
  const { body } = await shop.browser().post('/api/orvek/login', owner);
  expect(body.posAdminPassword).toBeTruthy();
});

test('reports without an account are limited in rate and number', async () => {
  const old = Array.from({ length: 150 }, (_, id) => ({ ...report, id: id + 1000, syncId: `old ${id}` }));
  await shop.db.insert(t).values(old);
  const answers = await Promise.all(Array.from({ length: 30 }, () => shop.browser().post('/api/reports', report)));
  expect(answers.map(({ status }) => status)).toContain(429);
  expect(await shop.db.select().from(t).where(isNull(t.orvekAccountId))).toHaveLength(100);
});
