import { expect, test } from 'vitest';
import { startTestShop } from './testing.ts';

test('only the operator sees the numbers of all businesses', async () => {
  const shop = await startTestShop();
  try {
    const staff = await shop.signedIn();
    expect(await staff.get('/api/platform/stats')).toMatchObject({ status: 403, body: { error: expect.any(String) } });

    const [[password = null] = []] = await shop.database.all('SELECT password_hash FROM orvek_accounts WHERE id = 2');
    const account = "(1, 'operator@example.com', ?, 'Operator', 'Hosting')";
    const columns = 'id, email, password_hash, full_name, business_name';
    await shop.database.run(`INSERT INTO orvek_accounts (${columns}) VALUES ${account}`, [password]);
    const { userId } = staff.user;
    await shop.database.run('UPDATE pos_users SET orvek_account_id = 1 WHERE id = ?', [userId ?? staff.user.id]);
    const sale = "('old', 2, 2, '1', '5', ?), ('new', 2, 2, '2', '5', ?)";
    const times = [20, 1].map((days) => Date.now() - days * 86_400_000);
    await shop.database.run(
      `INSERT INTO orders (sync_id, orvek_account_id, branch_id, ref_number, total, created_at) VALUES ${sale}`,
      times,
    );
    const operator = await shop.browser().signIn('operator@example.com', staff.user.username);
    const { body } = await operator.get('/api/platform/stats');
    expect(body).toMatchObject({ orders7d: 1, orders30d: 2, activeDevices: 2 });
    expect(body.accounts).toHaveLength(3);
    expect(body.weeklySignups).toEqual([{ week: expect.any(String), count: 3 }]);
  } finally {
    await shop.close();
  }
});
