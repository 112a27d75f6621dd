import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import bcrypt from 'bcryptjs';
import type { Database } from '../src/database/database.ts';
import { migrationBundle, runOfflineMigrations } from '../src/database/migrate.ts';
import { openNodeDatabase } from '../src/database/node.ts';

export const LARGE_SHOP = {
  products: 20_000,
  customers: 5_000,
  ledgerRowsPerCustomer: 12,
  orders: 200_000,
  linesPerOrder: 3,
  days: 730,
  purchases: 6_500,
  registerSessions: 3_300,
  remittances: 22_000,
  fundEntries: 33_000,
  email: 'bench@example.com',
  password: 'bench-secret',
};

/** Opens the large shop in this folder, and creates it the first time. The account's id is 2, its admin "admin". */
export async function openLargeShop(folder: string): Promise<Database> {
  mkdirSync(folder, { recursive: true });
  const database = openNodeDatabase(join(folder, 'orvek.db'));
  await runOfflineMigrations(database, migrationBundle);
  if ((await database.all('SELECT 1 FROM orvek_accounts')).length === 0) await fill(database);
  return database;
}

/** SQL: the twenty lines of a purchase order. */
const PURCHASED = `(SELECT json_group_array(json_object('productId', value, 'productName', 'Product ' || value, 'quantity', 12,
  'unitCost', 8.5, 'subtotal', 102)) FROM json_each('[${Array.from({ length: 20 }, (_, at) => at + 1)}]'))`;

/** SQL: the entries of a register that was opened at `opened`: six expenses, three pay-outs and a pay-in. */
const ENTRIES = `(SELECT json_group_array(json_patch(
    json_object('id', 'entry-' || i || '-' || value, 'time', strftime('%Y-%m-%dT%H:%M:%fZ', (opened + value * 9e5) / 1000, 'unixepoch')),
    CASE WHEN value < 7 THEN json_object('type', 'expense', 'amount', -120, 'category', 'Supplies', 'note', 'Ice and bags',
        'salesInvoiceNumber', '0', 'confirmed', json('true'))
      ELSE json_object('amount', iif(value = 10, 500, -50), 'reason', 'Change') END))
  FROM json_each('[${Array.from({ length: 10 }, (_, at) => at + 1)}]'))`;

/** The shop's one e-wallet account. */
const WALLET = 'wallet-1';

async function fill(database: Database): Promise<void> {
  const {
    products,
    customers,
    ledgerRowsPerCustomer,
    orders,
    linesPerOrder,
    days,
    purchases,
    registerSessions,
    remittances,
    fundEntries,
    email,
    password,
  } = LARGE_SHOP;
  const passwordHash = bcrypt.hashSync(password, 10);
  const now = Date.now();
  const count = (n: number) => `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${n})`;
  await database.withTransaction(async (tx) => {
    await tx.exec(`
      INSERT INTO orvek_accounts (id, email, password_hash, full_name, business_name, updated_at)
        VALUES (2, '${email}', '${passwordHash}', 'Bench Owner', 'Large Shop', ${now});
      INSERT INTO branches (id, sync_id, orvek_account_id, name, is_main, updated_at)
        VALUES (1, 'branch-1', 2, 'Main', 1, ${now});
      INSERT INTO pos_settings (sync_id, orvek_account_id, store_name, ewallet_accounts, updated_at)
        VALUES ('settings-1', 2, 'Large Shop', '[{"id":"${WALLET}","label":"Counter","provider":"GCash","active":true}]', ${now});
      INSERT INTO pos_users (id, sync_id, orvek_account_id, username, password_hash, full_name, role, is_main_admin, updated_at)
        VALUES (1, 'user-1', 2, 'admin', '${passwordHash}', 'Bench Admin', 'admin', 1, ${now});
      ${count(40)} INSERT INTO categories (id, sync_id, orvek_account_id, name, updated_at)
        SELECT i, 'category-' || i, 2, 'Category ' || i, ${now} FROM n;
      ${count(120)} INSERT INTO suppliers (id, sync_id, orvek_account_id, company_name, updated_at)
        SELECT i, 'supplier-' || i, 2, 'Supplier ' || i, ${now} FROM n;
      ${count(products)} INSERT INTO products (id, sync_id, orvek_account_id, name, price_piece, price_wholesale,
          packs_per_unit, cost_price, stock, category_id, supplier_id, barcodes, updated_at)
        SELECT i, 'product-' || i, 2,
          (CASE i % 5 WHEN 0 THEN 'Coffee' WHEN 1 THEN 'Sardines' WHEN 2 THEN 'Soap' WHEN 3 THEN 'Noodles' ELSE 'Rice' END)
            || ' brand ' || (i % 97) || ' no. ' || i || ' ' || (i % 900 + 10) || ' g',
          printf('%.2f', 5 + i % 300), printf('%.2f', 12 * (5 + i % 300) * 0.9), 12, printf('%.2f', (5 + i % 300) * 0.8),
          '' || (i % 200), i % 40 + 1, i % 120 + 1, json_array(printf('480%010d', i)), ${now} FROM n;
      INSERT INTO product_branch_stock (sync_id, orvek_account_id, product_id, product_sync_id, branch_id, branch_sync_id, stock)
        SELECT 'stock-' || id, 2, id, sync_id, 1, 'branch-1', stock FROM products;
      ${count(customers)} INSERT INTO customers (id, sync_id, orvek_account_id, name, phone, updated_at)
        SELECT i, 'customer-' || i, 2, 'Customer ' || i, printf('0917%07d', i), ${now} FROM n;
      ${count(customers * ledgerRowsPerCustomer)} INSERT INTO customer_ledger (id, sync_id, orvek_account_id, customer_id, type,
          payment_method, amount, due_date, cashier_id, cashier_name, device_id, created_at)
        SELECT i, 'ledger-' || i, 2, i % ${customers} + 1, iif(i / ${customers} % 3 = 2, 'payment', 'charge'),
          iif(i / ${customers} % 3 = 2, 'cash', NULL), printf('%.2f', 20 + i % 500), ${now} + i % 90 * 86400000, 1,
          'Bench Admin', 'till-1', ${now} - (${customers * ledgerRowsPerCustomer} - i) * 9e5 FROM n;
      ${count(orders)} INSERT INTO orders (id, sync_id, orvek_account_id, branch_id, ref_number, total, subtotal,
          payment_method, cash_received, change_due, cashier_id, cashier_name, device_id, ewallet_account_sync_id, created_at,
          updated_at)
        SELECT i, 'order-' || i, 2, 1, 'ORD-' || i, '' || (30 + i % 900), '' || (30 + i % 900),
          CASE WHEN i % 6 = 0 THEN 'ewallet' ELSE 'cash' END, '1000', '' || (970 - i % 900), 1, 'Bench Admin', 'till-1', '${WALLET}',
          ${now} - (${orders} - i) * ${Math.floor((days * 86_400_000) / orders)}, ${now} FROM n;
      ${count(orders * linesPerOrder)} INSERT INTO order_items (id, sync_id, order_id, product_id, product_name, quantity,
          unit_price, cost_price, subtotal, updated_at)
        SELECT i, 'line-' || i, (i - 1) / ${linesPerOrder} + 1, i * 7919 % ${products} + 1,
          'Product ' || (i * 7919 % ${products} + 1), '1', '' || (10 + i % 300), '' || (8 + i % 240), '' || (10 + i % 300),
          ${now} FROM n;
      INSERT INTO shelf_movements (sync_id, orvek_account_id, product_id, branch_id, delta, moved_at)
        SELECT 'moved-' || i.id, 2, i.product_id, 1, -i.quantity, o.created_at FROM orders o JOIN order_items i ON i.order_id = o.id
        WHERE o.created_at > ${now} - 90 * 864e5;
      ${count(purchases)} INSERT INTO purchase_orders (id, sync_id, orvek_account_id, po_number, branch_id, supplier, status,
          order_date, items, received_items, total_cost, amount_paid, payment_status, updated_at)
        SELECT i, 'purchase-' || i, 2, 'PO-' || i, 1, 'Supplier ' || (i % 120 + 1), 'received', ${now} - (${purchases} - i) * 9e6,
          ${PURCHASED}, ${PURCHASED}, '12000', '12000', 'paid', ${now} FROM n;
      INSERT INTO purchase_order_payments (id, sync_id, orvek_account_id, po_id, amount, method, paid_by_name, paid_at, updated_at)
        SELECT id, 'supplier-payment-' || id, 2, id, '12000', 'cash', 'Bench Admin', order_date, ${now} FROM purchase_orders;
      ${count(registerSessions)} INSERT INTO cash_funds (id, sync_id, orvek_account_id, branch_id, device_id, user_id, user_name,
          date, open_amount, open_ewallet_amount, open_time, close_amount, close_time, adjustments, ewallet_account_sync_id,
          ewallet_openings, updated_at)
        SELECT i, 'fund-' || i, 2, 1, 'till-1', 1, 'Bench Admin', date(opened / 1000, 'unixepoch'), '1000', '5000', opened, '9000',
          opened + 19e6, ${ENTRIES}, '${WALLET}', json_array(json_object('accountId', '${WALLET}', 'openAmount', 5000, 'openedAt',
          strftime('%Y-%m-%dT%H:%M:%fZ', opened / 1000, 'unixepoch'))), opened + 19e6
        FROM (SELECT i, ${now} - (${registerSessions} - i + 1) * 19e6 AS opened FROM n);
      INSERT INTO closing_reports (id, sync_id, orvek_account_id, branch_id, cash_fund_id, user_id, user_name, date, closed_at, snapshot,
          html_report, updated_at)
        SELECT id, 'close-' || id, 2, 1, id, 1, 'Bench Admin', date, close_time, json_object('openAmount', 1000, 'expectedCash', 9000,
          'actualCash', 9000, 'variance', 0, 'expectedEwallet', 5000, 'actualEwallet', 5000, 'ewalletAccounts',
          json_array(json_object('accountId', '${WALLET}', 'openAmount', 5000, 'expected', 5000, 'actual', 5000))),
          printf('<html>%.6000c</html>', 'x'), close_time FROM cash_funds;
      ${count(remittances)} INSERT INTO remittance_transactions (id, sync_id, orvek_account_id, txn_number, direction, platform,
          sender_name, recipient_name, recipient_account, amount, service_fee, reference_number, cashier_id, cashier_name, device_id,
          ewallet_account_sync_id, branch_id, branch_sync_id, created_at, updated_at)
        SELECT i, 'remittance-' || i, 2, 'RMT-' || i, iif(i % 3 = 0, 'receive', 'send'), 'GCash', 'Sender ' || i, 'Recipient ' || i,
          printf('0917%07d', i), '' || (100 + i % 40 * 50), '15', 'REF' || i, 1, 'Bench Admin', 'till-1', '${WALLET}', 1, 'branch-1',
          ${now} - (${remittances} - i) * ${Math.floor((days * 86_400_000) / remittances)}, ${now} FROM n;
      INSERT INTO remittance_reference_index (id, sync_id, orvek_account_id, reference_number, txn_number, created_at)
        SELECT id, 'reference-' || id, 2, reference_number, txn_number, created_at FROM remittance_transactions;
      ${count(fundEntries)} INSERT INTO revolving_fund_entries (id, sync_id, orvek_account_id, date, type, category, description,
          amount, updated_at)
        SELECT i, 'fund-entry-' || i, 2, date(${now} / 1000, 'unixepoch', '-' || (i / 30) || ' days'),
          CASE WHEN i % 10 = 0 THEN 'in' ELSE 'out' END, 'other', 'Change fund', (i % 900) || '.50', ${now} FROM n;`);
  });
}
