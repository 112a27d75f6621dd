import { expect, test } from 'vitest';
import { listDocument } from './list.ts';

test('a list escapes typed text and has its total once', () => {
  const page = listDocument({
    shop: 'Reyes & Daughters',
    title: 'Customers',
    rows: [{ name: '<img src=x onerror=alert(1)>', owes: 640 }],
    columns: [
      { name: 'Name', cell: ({ name }) => name, total: '1 customer' },
      { name: 'Balance', number: true, cell: ({ owes }) => owes, total: 640 },
    ],
  });
  expect(page).toContain('<h1>Reyes &amp; Daughters</h1>');
  expect(page).toContain('<td>&lt;img src=x onerror=alert(1)&gt;</td><td class="n">640</td>');
  expect(page.match(/1 customer/g)).toHaveLength(1);
});
