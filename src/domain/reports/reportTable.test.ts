import { expect, test } from 'vitest';
import type { ProductSalesRow } from './productSales.ts';
import {
  buildReportTable,
  chooseColumns,
  type ReportSale,
  reportCsv,
  reportFileName,
  reportTitle,
} from './reportTable.ts';

const rice = {
  productName: 'Rice',
  category: 'Grains',
  qtySold: 4,
  revenue: 200,
  cost: 150,
  profit: 50,
  marginPct: 25,
};
const soap = { ...rice, productName: 'Soap "Mild"', category: 'Home', revenue: 30.1, cost: 20.2, profit: 9.9 };
const salt = { ...rice, productName: 'Salt', revenue: 0, cost: 10, profit: -10, marginPct: 0 };
const products = [rice, soap, salt] as ProductSalesRow[];

test('rows have the chosen columns in the order of the table, and their sums', () => {
  const table = buildReportTable('products', 'none', products);
  const { header, rows, footer } = chooseColumns('products', table, ['margin', 'revenue', 'category']);
  expect(header.map(({ label }) => label)).toEqual(['Category', 'Revenue', 'Margin %']);
  expect(rows[1]).toEqual(['Home', 30.1, 25]);
  // The footer has the margin of all products, not the sum of their margins.
  expect(footer).toEqual(['3 products', 230.1, 21.7]);
  expect(chooseColumns('products', table, ['product']).footer).toBeUndefined();
});

test('groups of products are sorted by revenue, groups of sales by name', () => {
  expect(buildReportTable('products', 'category', products)).toMatchObject({
    rows: [
      ['Grains', 2, 8, 200, 160, 40, 20],
      ['Home', 1, 4, 30.1, 20.2, 9.9, 32.9],
    ],
    footer: ['TOTAL', 3, 12, 230.1, 180.2, 49.9, 21.7],
  });
  const sale = (createdAt: string, refundedTotal = 0) =>
    ({ createdAt, total: 10, refundedTotal, orders: 1 }) as ReportSale;
  const sales = [
    sale('2026-12-20T09:30:00+08:00'),
    sale('2026-12-21T09:59:00+08:00', 4),
    sale('2026-12-21T08:00:00+08:00'),
  ];
  expect(buildReportTable('sales', 'weekday', sales).rows).toEqual([
    ['1 Monday', 2, 20, 4, 16],
    ['7 Sunday', 1, 10, 0, 10],
  ]);
  expect(buildReportTable('sales', 'hour', sales).rows.map(([hour]) => hour)).toEqual(['08:00', '09:00']);
});

test('the CSV file of a report has all rows', () => {
  const products = buildReportTable('products', 'none', [soap as ProductSalesRow]);
  const table = chooseColumns('products', products, ['product', 'revenue']);
  expect(reportCsv(table)).toBe('"Product","Revenue"\r\n"Soap ""Mild""","30.1"\r\n"1 products","30.1"');
  const partlyRefunded = { createdAt: '2026-12-20', total: 30.304, refundedTotal: 10.1 } as ReportSale;
  expect(reportCsv(chooseColumns('sales', buildReportTable('sales', 'none', [partlyRefunded]), ['net']))).toBe(
    '"Net"\r\n"20.2"\r\n"20.2"',
  );
  const days = { from: '2026-12-01', to: '2026-12-20' };
  expect(reportFileName('sales', 'day', days)).toBe('orvek-sales-by-day-20261201_20261220.csv');
  expect(reportTitle('sales', 'hour')).toBe('Sales (Orders) by Hour of Day');
});
