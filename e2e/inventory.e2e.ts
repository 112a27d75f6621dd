/*
 * Drives the inventory page in a real browser against one running shop and checks the results both
 * on screen and through the shop's API. The tests share that shop, which is opened once and closed
 * at the end; products, categories and suppliers are emptied before each test, so the counts a
 * test expects come from its own data. A typical test signs in a user, prepares data with that
 * user's API calls, opens the page and then acts through labels and roles as a person would.
 * Waiting for a text or for a dialog to go is what keeps the steps in order, because reads such as
 * count() and inputValue() do not wait for a value to change.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  categoriesTable,
  productBranchStockTable,
  productsTable,
  supplierReturnsTable,
  suppliersTable,
} from '../src/database/schema/index.ts';
import { PASSWORD } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop, scan } from './support.ts';

/**
 * Assigned in beforeAll, so it may be read only inside hooks and tests, not while the module
 * loads.
 */
let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());
// Products that a failed test left behind must not fail its retry or the next test.
beforeEach(async () => {
  // Products go first because they refer to categories and suppliers. Branches stay, and the
  // branch tests rely on the two that the shop starts with.
  for (const table of [productsTable, categoriesTable, suppliersTable]) await open.shop.db.delete(table);
});

test('an owner can add, find, edit, import and delete products', async () => {
  const owner = await open.shop.signedIn();
  const page = await open.pageOf(owner, '/inventory');
  await page.getByText('No products found').waitFor();

  await page.getByRole('button', { name: '+ Add Product' }).click();
  // Nothing is focused by hand here: the text reaches the name field only if the dialog puts the
  // focus there when it opens. The new category below depends on the same behaviour.
  await page.keyboard.type('Premium Rice 5kg');
  await enter(page.getByLabel('Retail Price'), '265');
  await enter(page.getByLabel('Cost Price'), '233');
  await enter(page.getByLabel('Stock (pieces)'), '22');
  const editor = page.getByRole('dialog');
  await editor.getByLabel('Category').selectOption('+ Create new category…');
  await page.keyboard.type('Rice & Grains');
  // The category name is typed but not saved, so Create must be refused with a hint. With force,
  // Playwright skips its checks that the button can receive the click.
  await page.getByRole('button', { name: 'Create' }).click({ force: true });
  await editor
    .getByRole('alert')
    .getByText('Category "Rice & Grains" is not saved yet: press Save beside it.')
    .waitFor();
  await editor.getByRole('button', { name: 'Save' }).click();
  await editor.getByLabel('Category').waitFor();
  // A click near the left edge lands in the first part of the date field, the month. Typing 0230
  // then gives month 02 and day 30 without a year, which has to be reported instead of being
  // dropped silently.
  await editor.getByLabel('Expires').click({ position: { x: 16, y: 16 } });
  await page.keyboard.type('0230');
  await page.getByRole('button', { name: 'Create' }).click();
  await editor.getByRole('alert').getByText('This date is incomplete or does not exist.').waitFor();
  await enter(editor.getByLabel('Expires'), '2027-02-28');
  await page.getByRole('button', { name: 'Create' }).click();
  await editor.waitFor({ state: 'detached' });

  // Two pieces are written off while the editor is open: the edit must not bring them back.
  await page.getByLabel('Search products').fill('5KG rice');
  await page.getByRole('button', { name: 'Edit' }).click();
  // Taking the first product is enough, since the table was emptied before the test and only the
  // rice has been added.
  const [rice] = (await owner.get('/api/products')).body;
  await owner.post('/api/stock-adjustments', { productId: rice.id, deltaQty: -2, reason: 'damage' });
  await enter(page.getByLabel('Retail Price'), '270.5');
  // The first update gets a made-up 404. The editor must stay open with the new price in it, so
  // that the second press of Update, after the route is removed, can save it.
  await page.route('**/api/products/*', (route) =>
    route.fulfill({ status: 404, json: { error: 'Product not found' } }),
  );
  await page.getByRole('button', { name: 'Update' }).click();
  await editor.getByText('Product has already been deleted').waitFor();
  await page.unroute('**/api/products/*');
  await page.getByRole('button', { name: 'Update' }).click();
  await editor.waitFor({ state: 'detached' });
  // The stock was 22 when the editor opened and the write-off took 2. A result of 20 shows that
  // saving the price did not send the old 22 back.
  expect((await owner.get('/api/products')).body).toMatchObject([
    { name: 'Premium Rice 5kg', pricePiece: 270.5, stock: 20, categoryName: 'Rice & Grains' },
  ]);

  // The value is counted at cost: 20 pieces × ₱233 = ₱4,660.
  await page.getByText('In the list: ₱4,660.00').waitFor();
  // Without clearing the search, the rows imported next would be filtered, and the later "10 / 10"
  // could not appear.
  await page.getByRole('button', { name: 'Clear' }).click();
  // The appended line has a price that is not a number. The sample has ten products in rows 2 to
  // 11 below the header, so the bad one is row 12. The sample file must end with a line break, or
  // this text would join its last row.
  await importCsv(page, `${await readFile('public/sample-products.csv', 'utf8')}Soap,cheap\n`);
  await page.getByText('1 with errors — click to view').click();
  await page.getByText('Row 12: pricePiece must be a number ≥ 0').waitFor();
  await page.getByText('Stock goes to Main').waitFor();
  let sent = 0;
  // The counter sees any request to this path, whatever its method. The third one is expected to
  // be the third product, which is row 4 of the file because the header is row 1.
  await page.route('**/api/products', (route) => {
    if (++sent === 3) return route.fulfill({ status: 500, json: { error: 'The disk is full.' } });
    return route.continue();
  });
  await page.getByRole('button', { name: 'Import 10 Products' }).click();
  const created = '6 new categories, 2 new suppliers created';
  await page.getByText(`Import complete — 9 imported, 1 failed (${created}).`).waitFor();
  await page.getByText('Row 4, “Instant Noodles Calamansi 60g”: The disk is full.').waitFor();
  await page.getByRole('button', { name: 'Close' }).click();
  // One rice and nine imported products make ten. The failed row must not be counted.
  await page.getByText('10 / 10').waitFor();

  await page.getByRole('row', { name: 'Corned Beef' }).getByRole('button', { name: 'Del' }).click();
  await page
    .getByRole('dialog', { name: 'Delete "Corned Beef 175g"?' })
    .getByRole('button', { name: 'Delete' })
    .click();
  await page.getByText('9 / 9').waitFor();
  await page.getByLabel('Search products').fill('noodles');
  await page.getByLabel('Select all').check();
  await page.getByRole('button', { name: 'Delete Selected' }).click();
  // Names match by substring unless exact is set, so "Delete" alone would also fit "Delete
  // Selected", and Playwright refuses to click when several elements match.
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  // The search for noodles is still active, so none of the eight remaining products is shown: 9 −
  // 1 = 8.
  await page.getByText('0 / 8').waitFor();
  expect((await owner.get('/api/products')).body).toHaveLength(8);
});

test('with a branch chosen, the editor shows and sets the stock of that branch, and keeps a draft for each branch', async () => {
  const owner = await open.shop.signedIn();
  // This depends on the order in which the API lists the branches. The stock answer checked at the
  // end has them the other way round, with main first.
  const [annex, main] = (await owner.get('/api/branches')).body;
  const { id: productId } = (await owner.post('/api/products', { name: 'Soap', stock: 10, branchId: main.id })).body;
  await owner.post('/api/stock-adjustments', { productId, branchId: annex.id, deltaQty: 30, reason: 'correction' });
  const page = await open.pageOf(owner, '/inventory');
  const stock = page.getByLabel('Stock (pieces)');
  // Waits until the row shows the stock of the chosen branch before it opens the editor. Otherwise
  // Edit could be pressed while the figures of the previous branch are still on screen.
  const edit = async ({ id }: { id: number }, shown: string) => {
    await page.getByLabel('Branch', { exact: true }).selectOption(String(id));
    await page.getByRole('row', { name: 'Soap' }).getByText(shown, { exact: true }).waitFor();
    await page.getByRole('button', { name: 'Edit' }).click();
  };
  await edit(annex, '30');
  await enter(stock, '28');
  // Escape closes the editor but keeps the 28 as a draft for the annex. The editor for main must
  // then show its own 10, and going back to the annex must bring up 28 although 30 is stored.
  await page.keyboard.press('Escape');
  await edit(main, '10');
  // The field may be filled after the editor has opened, so the value is polled instead of read
  // once.
  await expect.poll(() => stock.inputValue()).toBe('10');
  await page.keyboard.press('Escape');
  await edit(annex, '30');
  await expect.poll(() => stock.inputValue()).toBe('28');
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('row', { name: 'Soap' }).getByText('28', { exact: true }).waitFor();
  const { branches } = (await owner.get(`/api/products/${productId}/branch-stock`)).body;
  // Only the annex changes, from 30 to 28. toEqual also checks the order of the branches.
  expect(branches).toEqual([
    { branchId: main.id, stock: 10 },
    { branchId: annex.id, stock: 28 },
  ]);
});

test('with all branches shown, the editor shows and sets the stock of the person’s usual branch', async () => {
  const owner = await open.shop.signedIn();
  const [annex, main] = (await owner.get('/api/branches')).body;
  const { id: productId } = (await owner.post('/api/products', { name: 'Soap', stock: 50, branchId: main.id })).body;
  await owner.post('/api/stock-adjustments', { productId, branchId: annex.id, deltaQty: 14, reason: 'correction' });
  const page = await open.pageOf(await open.shop.signedIn('manager', { branchId: annex.id }), '/inventory');
  // Holds back the branch stock until answer() is called, so that the loading state can be
  // observed. The promise runs its function at once, so answer is already the real resolver when
  // the route is set up.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route('**/branch-stock', (route) => answered.then(() => route.continue()));
  await page.getByRole('button', { name: 'Edit' }).click();
  const stock = page.getByLabel('Stock (pieces)');
  await page.getByText('Loading stock…').waitFor();
  // While the stock is loading, the field must be locked and empty. A number shown here could be
  // taken for the stock of the branch and saved.
  expect([await stock.isDisabled(), await stock.inputValue()]).toEqual([true, '']);
  answer();
  await page.getByText('All branches together: 64.').waitFor();
  // The list shows all branches together, so setting the annex from 14 to 13 turns the total from
  // 50 + 14 = 64 into 50 + 13 = 63.
  await enter(stock, '13');
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('row', { name: 'Soap' }).getByText('63', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Adjust' }).click();
  await page.getByText(`Current stock: 13 (${annex.name} only)`).waitFor();
  // The quantity is typed without a sign and recorded as a loss: 13 − 2 = 11 in the annex.
  await enter(page.getByLabel('Quantity'), '2');
  await page.getByRole('button', { name: 'Record -2 adjustment' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const { branches } = (await owner.get(`/api/products/${productId}/branch-stock`)).body;
  expect(branches).toEqual([
    { branchId: main.id, stock: 50 },
    { branchId: annex.id, stock: 11 },
  ]);
  // Simulate a product whose stock last changed before stock was stored by branch.
  await open.shop.db.delete(productBranchStockTable);
  await page.getByRole('button', { name: 'Adjust' }).click();
  await page.getByText(`Current stock: 61 (${annex.name} only)`).waitFor();
});

test('an import can be stopped, and does not fetch the catalogue again for each row', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/inventory');
  await page.getByLabel('Search products').waitFor();
  const rows = Array.from({ length: 2000 }, (_, row) => `Product ${row},1`);
  await importCsv(page, `name,pricePiece\n${rows.join('\n')}`);
  // Counting starts after the page has loaded and the file has been chosen, so only reads made
  // during the import count.
  let reads = 0;
  page.on('request', (request) => {
    if (request.method() === 'GET' && request.url().includes('/api/products')) reads++;
  });
  await page.getByRole('button', { name: 'Import 2000 Products' }).click();
  // Two digits mean that the import has reached at least the tenth product. Fetching the catalogue
  // for each row would have caused more than five reads by then, while a few unrelated ones are
  // tolerated.
  await page.getByText(/Importing product \d{2,} of 2000…/).waitFor();
  expect(reads).toBeLessThan(5);
  await page.getByRole('button', { name: 'Stop' }).click();
  // The number not sent has to start with 1, such as 1988 of 2000 after twelve rows, which shows
  // that the import ended early.
  await page.getByText(/Import stopped — \d+ imported, 1\d+ not sent\./).waitFor();
});

test.each([
  ['a photo', Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16]), 'This is not a CSV file.'],
  ['other columns', Buffer.from('Item,Price\nSoap,12'), 'Missing: name, pricePiece.'],
  ['nothing', Buffer.from(''), 'There are no products in this file.'],
])('an import refuses a file with %s and says why', async (_, buffer, message) => {
  const page = await open.pageOf(await open.shop.signedIn(), '/inventory');
  await importCsv(page, buffer);
  await page.getByText(message).waitFor();
  // The digit in the pattern tells the button that starts the import, such as "Import 10
  // Products", from "Import CSV". The count is read after the message has appeared, because
  // count() does not wait.
  expect(await page.getByRole('button', { name: /^Import \d/ }).count()).toBe(0);
});

test('Escape keeps what was typed for a new product, and Cancel discards it', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/');
  await page.getByRole('link', { name: 'Inventory' }).press('Enter');
  // The page change is complete only when the heading has the focus and the title is set. If the
  // test went on earlier, the late focus change could take the keyboard away from the dialog.
  await page.waitForFunction(() => document.activeElement?.matches('h1') && document.title.startsWith('Inventory'));
  const name = page.getByLabel('Product Name');
  const add = page.getByRole('button', { name: '+ Add Product' });
  await add.click();
  const expires = page.getByLabel('Expires');
  await name.fill('Condensed Milk');
  await expires.focus();
  // The date field takes month, day and year in this order, so 12 30 2030 becomes 2030-12-30.
  // Escape is pressed while the focus is still inside it.
  await page.keyboard.type('12302030', { delay: 90 });
  await page.keyboard.press('Escape');
  await add.click();
  expect(await name.inputValue()).toBe('Condensed Milk');
  expect(await expires.inputValue()).toBe('2030-12-30');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await add.click();
  expect(await name.inputValue()).toBe('');
});

test('after a dialog closes or a box is ticked, typing or scanning searches for products', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Milk', pricePiece: 30 });
  await owner.post('/api/products', { name: 'Egg Noodles', pricePiece: 15, barcodes: ['4801234567883'] });
  const page = await open.pageOf(owner, '/inventory');
  const search = page.getByLabel('Search products');
  const editor = page.getByRole('dialog');
  // Saves without a change, just to close the dialog through Update. The search must have left a
  // single row, or the Edit button would be ambiguous.
  const edit = async () => {
    await page.getByRole('button', { name: 'Edit' }).click();
    await editor.getByRole('button', { name: 'Update' }).click();
    await editor.waitFor({ state: 'detached' });
  };
  await search.fill('milk');
  await edit();
  // Nobody clicks into the search field. The keys must reach it from wherever the focus went when
  // the dialog closed, and must replace "milk" instead of being added to it. The delay spaces them
  // as a person types.
  await page.keyboard.type('egg noodles', { delay: 90 });
  expect(await search.inputValue()).toBe('egg noodles');
  await page.getByText('1 / 2').waitFor();
  await edit();
  await scan(page, '4801234567883');
  expect(await search.inputValue()).toBe('4801234567883');
  // The scanned code must only search. It must not open the product it finds.
  expect(await editor.count()).toBe(0);

  const box = page.getByLabel('Select Egg Noodles');
  await box.click();
  // The click ticks the box and Space unticks it again, so Space still belongs to the checkbox.
  // Letters typed after it go to the search.
  await page.keyboard.press('Space');
  expect(await box.isChecked()).toBe(false);
  await page.keyboard.type('milk', { delay: 90 });
  expect(await search.inputValue()).toBe('milk');
  // A space beside all controls starts no search.
  await search.blur();
  await page.keyboard.press('Space');
  expect(await search.inputValue()).toBe('milk');
});

test('a cashier can search the inventory but not change it', async () => {
  const owner = await open.shop.signedIn();
  for (const [name, barcode] of [
    ['Salt', '4801234567883'],
    ['Soap', '4801234567890'],
  ]) {
    await owner.post('/api/products', { name, pricePiece: 12, barcodes: [barcode] });
  }
  const page = await open.pageOf(await open.shop.signedIn('cashier'), '/inventory');
  await page.getByLabel('Search products').focus();
  // Two codes are scanned one after the other into the focused field. The second must replace the
  // first; joined together they would match neither product, and Soap would vanish along with
  // Salt.
  await scan(page, '4801234567883', '4801234567890');
  await page.getByText('Salt', { exact: true }).waitFor({ state: 'detached' });
  await page.getByText('Soap', { exact: true }).click();
  expect(await page.getByRole('dialog').count()).toBe(0);
  // The complete list of buttons is compared, so any editing button that appears for a cashier
  // fails the test. Clear is there because the search is filled.
  expect(await page.getByRole('main').getByRole('button').allInnerTexts()).toEqual(['Clear', 'Report Loss']);
});

test('spoiled goods leave the stock, and those that the supplier replaces come back into it', async () => {
  const owner = await open.shop.signedIn();
  const { body: supplier } = await owner.post('/api/suppliers', { companyName: 'Hilltop Farm' });
  const milk = {
    name: 'Fresh Milk 1L',
    costPrice: 80,
    stock: 10,
    supplierId: supplier.id,
    barcodes: ['4801234567890'],
  };
  const { body: product } = await owner.post('/api/products', milk);
  // Asks the server on each call, so the checks compare the stored stock and not what a page still
  // shows.
  const stock = async () => (await owner.get(`/api/products/${product.id}`)).body.stock;

  const till = await open.pageOf(await open.shop.signedIn('cashier'), '/inventory');
  await till.getByText('Fresh Milk 1L').waitFor();
  await till.getByRole('button', { name: 'Report Loss' }).click();
  // The scan is sent as key presses, so the search box of the dialog must exist first.
  await till.getByRole('dialog').getByRole('searchbox').waitFor();
  await scan(till, '4801234567890');
  // The proposed quantity is 1, not all ten pieces, because they may lie in several branches.
  expect(await till.getByLabel('Quantity').inputValue()).toBe('1');
  await enter(till.getByLabel('Quantity'), '3');
  // Three pieces at a cost of ₱80 make ₱240. The text may appear more than once, hence first().
  await till.getByText('Stock will drop by 3 (10 → 7). Estimated value: ₱240.00.').first().waitFor();
  await till.getByRole('button', { name: 'File BO Claim' }).click();
  await till.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await stock()).toBe(7);

  const page = await open.pageOf(owner, '/inventory');
  // The number in the button's name is the count of open claims. After settling, the exact name
  // without a number shows that none is left.
  await page.getByRole('button', { name: 'Supplier Returns 1' }).click();
  await page.getByRole('button', { name: 'Settle' }).click();
  await enter(page.getByLabel('Quantity replaced'), '2');
  await page.getByRole('button', { name: 'Mark as replaced' }).click();
  await page.getByText('+2 replaced').waitFor();
  await page.getByRole('button', { name: 'Supplier Returns', exact: true }).click();
  // Three pieces left and two were replaced: 10 − 3 + 2 = 9.
  expect(await stock()).toBe(9);

  await page.getByLabel('Search products').fill('milk');
  await page.getByRole('button', { name: 'Adjust' }).click();
  await enter(page.getByLabel('Quantity'), '4');
  // Enter in the quantity field submits the form. No reason is chosen, and the 4 pieces are listed
  // as spoilage below, so that is the preset reason. The stock becomes 9 − 4 = 5.
  await page.getByLabel('Quantity').press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByRole('row', { name: 'Fresh Milk' }).getByText('5', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Top Losses' }).click();
  await page.getByText('spoilage:4').waitFor();
});

test('an open claim is still listed after 200 later ones', async () => {
  const owner = await open.shop.signedIn();
  const { body: product } = await owner.post('/api/products', { name: 'Corned Beef', costPrice: 30, stock: 10 });
  const claim = { productId: product.id, quantity: 1, type: 'return', reason: 'damaged' };
  const { body: old } = await owner.post('/api/supplier-returns', claim);
  const { id, ...copy } = old;
  // One millisecond ahead makes all the copies newer than the open claim, even if it was created
  // in this same millisecond. A list cut off at the newest 200 would therefore lose exactly the
  // open one.
  const settled = { ...copy, status: 'refunded', createdAt: new Date(Date.now() + 1), updatedAt: new Date() };
  const later = Array.from({ length: 200 }, () => ({ ...settled, syncId: crypto.randomUUID() }));
  // Inserting the rows directly avoids 200 requests and leaves the stock of the product alone,
  // which would not cover so many claims. The id is left out so that the copies do not reuse it,
  // and each gets its own syncId.
  await open.shop.db.insert(supplierReturnsTable).values(later);
  const page = await open.pageOf(owner, '/inventory');
  await page.getByRole('button', { name: 'Supplier Returns 1' }).click();
  await page.getByText('1 pending awaiting supplier action · 201 total').waitFor();
});

test('categories and suppliers can be edited from the inventory page', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/inventory');
  await page.getByRole('button', { name: /^Categories/ }).click();
  await page.getByLabel('New category name').fill('Snaks');
  // Without exact, this name would also match "+ Add Product".
  await page.getByRole('button', { name: '+ Add', exact: true }).click();
  await page.getByRole('button', { name: 'Rename Snaks' }).click();
  await page.getByLabel('New name for Snaks').fill('Snacks');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Delete Snacks' }).click();
  const question = page.getByRole('dialog', { name: 'Delete category "Snacks"?' });
  await question.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Delete Snacks' }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Close' }).click();

  await page.getByRole('button', { name: /^Suppliers/ }).click();
  await page.getByRole('button', { name: '+ Add Supplier' }).click();
  await page.getByLabel('Company Name').fill('ABC Trading');
  // The answer gets lost. The corrected retry must change the stored supplier, and the supplier after it must be a new
  // one.
  await loseAnswer(page, '**/api/suppliers');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByText('The server does not answer.').waitFor();
  await enter(page.getByLabel('Lead Time'), '7');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('button', { name: '+ Add Supplier' }).click();
  await page.getByLabel('Company Name').fill('Mill & Sons');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByRole('row', { name: 'Mill & Sons' }).waitFor();
  // If the retry had stored a second ABC Trading, two rows would match and this click would fail.
  // The lead time of 7 shows that the correction reached the stored supplier.
  await page.getByRole('row', { name: 'ABC Trading' }).getByRole('button', { name: 'Edit' }).click();
  expect(await page.getByLabel('Lead Time').inputValue()).toBe('7');
});

test('after a product is deleted, the focus moves to the next one', async () => {
  const owner = await open.shop.signedIn();
  for (const name of ['Kiosk Candle', 'Kiosk Matches', 'Kiosk Twine'])
    await owner.post('/api/products', { name, pricePiece: 5 });
  const page = await open.pageOf(owner, '/inventory');
  await page.getByLabel('Search products').fill('kiosk');
  const matches = page.getByRole('row').filter({ has: page.getByRole('rowheader', { name: 'Kiosk Matches' }) });
  // The middle one of three is deleted, so moving on to the next row can be told from jumping to
  // the first or the previous one.
  await matches.getByRole('button', { name: 'Del' }).focus();
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // The focus moves some time after the dialog has closed, so it is awaited. It must land on the
  // same kind of button, Del, in the row that followed.
  await page.waitForFunction(() => document.activeElement?.closest('tr')?.textContent?.includes('Twine'));
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Del');
});

test('a large photo is shrunk before it is sent, and a file that is not a photo is refused', async () => {
  const owner = await open.shop.signedIn();
  const page = await open.pageOf(owner, '/inventory');
  await page.getByRole('button', { name: '+ Add Product' }).click();
  const editor = page.getByRole('dialog');
  const photo = editor.getByLabel('Product Photo');
  // Name and type claim a PNG while the content is plain text, so the refusal must come from
  // trying to read the picture.
  await photo.setInputFiles({ name: 'letter.png', mimeType: 'image/png', buffer: Buffer.from('Dear customer') });
  await editor.getByText("Couldn't read that image — try a different file.").waitFor();
  await photo.setInputFiles({ name: 'shelf.png', mimeType: 'image/png', buffer: await noisyPicture(page) });
  await editor.getByText(/Resized automatically: \d\.\d+ MB → \d+\.\d KB/).waitFor();
  await editor.getByLabel('Product Name').fill('Shelf');
  await page.getByRole('button', { name: 'Create' }).click();
  await editor.waitFor({ state: 'detached' });
  expect((await owner.get('/api/products')).body).toContainEqual(
    expect.objectContaining({ name: 'Shelf', imageUrl: expect.any(String) }),
  );
});

test('on a phone, lists and dates open a sheet when they are tapped, not when they are swiped', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Lamp full', pricePiece: 5, stock: 3 });
  await owner.post('/api/products', { name: 'Lamp gone', pricePiece: 5, stock: 0 });
  const page = await open.pageOf(owner, '/inventory', { viewport: { width: 390, height: 844 }, hasTouch: true });
  await page.getByLabel('Search products').fill('lamp');
  await page.getByText('Lamp full').waitFor();
  const stock = page.getByLabel('Stock', { exact: true });
  // boundingBox() measures from the visible area, so the list must be scrolled into view before
  // its position is taken for the raw touch events.
  await stock.scrollIntoViewIfNeeded();
  const box = (await stock.boundingBox())!;
  const touch = await page.context().newCDPSession(page);
  // Sends raw touch events through the browser's debugging protocol, because a swipe needs
  // separate start, move and end. An end event must carry no touch points, hence the empty list
  // when x is left out.
  const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: box.y + 10 }] });
  // The finger moves 70 pixels to the left while it is down, which makes it a swipe, so no sheet
  // may open.
  await finger('touchStart', box.x + 90);
  await finger('touchMove', box.x + 20);
  await finger('touchEnd');
  expect(await page.getByRole('dialog').count()).toBe(0);

  await stock.tap();
  await page.getByRole('dialog').getByRole('option', { name: 'Zero Stocks' }).tap();
  await page.getByText('Lamp full').waitFor({ state: 'detached' });
  await page.getByText('Lamp gone').tap();

  const editor = page.getByRole('dialog');
  // The date is where "Zero Stocks" was. A tap there within half a second would be taken for the second of a double tap.
  await page.waitForTimeout(500);
  await editor.getByLabel('Expires').tap();
  await page.getByRole('button', { name: 'Next month' }).tap();
  // The spaces and the comma limit the match to the day number. The month depends on the current
  // date, so the check at the end looks only at the day.
  await page.getByRole('button', { name: / 15, / }).tap();
  await editor.getByRole('button', { name: 'Update' }).tap();
  await editor.waitFor({ state: 'detached' });
  const { body } = await owner.get('/api/products');
  expect(body.find(({ name }: { name: string }) => name === 'Lamp gone').expiresAt).toMatch(/-15/);
});

test('on a tablet, buttons and checkboxes are large enough for a finger', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Tablet Stand', pricePiece: 250 });
  const tablet = { viewport: { width: 820, height: 1180 }, hasTouch: true, isMobile: true };
  const page = await open.pageOf(owner, '/inventory', tablet);
  const row = page.getByRole('row', { name: 'Tablet Stand' });
  for (const name of ['Edit', 'Adjust', 'Del']) {
    const { width, height } = (await row.getByRole('button', { name }).boundingBox())!;
    // The smaller side counts, since a wide but flat button is still hard to hit. The name is
    // passed along so that a failure tells which button it was.
    expect(Math.min(width, height), name).toBeGreaterThanOrEqual(40);
  }
  const tick = row.getByRole('checkbox');
  const { x, y } = (await tick.boundingBox())!;
  // Taps 8 pixels above and to the left of the checkbox's own box. It must still be ticked, so the
  // area that reacts has to be larger than the control.
  await page.touchscreen.tap(x - 8, y - 8);
  expect(await tick.isChecked()).toBe(true);
});

/** A picture of several megabytes that no format can compress. */
async function noisyPicture(page: Page): Promise<Buffer> {
  // Runs inside the browser, where a canvas is available. The picture comes back as base64 text,
  // because evaluate() returns only values that can be serialized.
  const data = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = 1200;
    const surface = canvas.getContext('2d')!;
    const picture = surface.createImageData(1200, 1200);
    // getRandomValues() throws for more than 65,536 bytes at once. The picture has 1200 × 1200 × 4
    // = 5,760,000 bytes, which takes 88 calls; subarray() shortens the last piece to the 58,368
    // bytes left and shares memory with the picture, so it is filled in place.
    for (let at = 0; at < picture.data.length; at += 65_536) {
      crypto.getRandomValues(picture.data.subarray(at, at + 65_536));
    }
    surface.putImageData(picture, 0, 0);
    return canvas.toDataURL('image/png');
  });
  return Buffer.from(data.slice(data.indexOf(',') + 1), 'base64');
}

/**
 * Needs the inventory page without an open dialog and leaves the import dialog open. It does not
 * wait until the file has been read, so callers wait for a text that depends on it.
 */
async function importCsv(page: Page, content: string | Buffer) {
  await page.getByRole('button', { name: 'Import CSV' }).click();
  const file = { name: 'products.csv', mimeType: 'text/csv', buffer: Buffer.from(content) };
  await page.getByRole('dialog').locator('input[type=file]').setInputFiles(file);
}

test('duplicate products can be deleted, and deleting all products needs DELETE and the owner’s password', async () => {
  const owner = await open.shop.signedIn();
  for (const stock of [5, 7]) await owner.post('/api/products', { name: 'Twice made', pricePiece: 12, stock });
  const page = await open.pageOf(owner, '/inventory');
  // The file has no stock or barcodes column, which must be pointed out but not refused. "twice
  // MADE" equals the stored name apart from case and counts once, although two products have that
  // name.
  await importCsv(page, 'name,costPrice,pricePiece\ntwice MADE,₱180.00,200\nNew,9,10');
  await page.getByText('Missing: stock, barcodes. If the file has them').waitFor();
  await page.getByText('Already in the shop: 1 of these names.').waitFor();
  await page.getByRole('row', { name: 'twice MADE' }).getByText('₱180.00').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Check Duplicates 1' }).click();
  await page.getByRole('button', { name: 'Delete 1 duplicate' }).click();
  await page
    .getByRole('dialog', { name: 'Delete 1 duplicate product?' })
    .getByRole('button', { name: /^Delete/ })
    .click();
  await page.getByRole('button', { name: 'Check Duplicates', exact: true }).waitFor();
  const left = (await owner.get('/api/products')).body.filter(({ name }: { name: string }) => name === 'Twice made');
  // Of the two copies, with 5 and 7 pieces, the one with 7 is kept, and the stocks are not added
  // up.
  expect(left).toMatchObject([{ stock: 7 }]);

  await page.getByRole('button', { name: 'Delete All' }).click();
  const dialog = page.getByRole('dialog', { name: 'Delete ALL Inventory' });
  // Enter with an empty field must ask for the word instead of going on. The word is accepted in
  // lower case too, since the deletion below succeeds after "delete".
  await page.keyboard.press('Enter');
  await dialog.getByRole('alert').getByText('Type DELETE to continue.').waitFor();
  await dialog.getByRole('textbox').fill('delete');
  await page.keyboard.press('Enter');
  await dialog.getByLabel('Owner password').fill('wrong');
  await dialog.getByRole('button', { name: 'Permanently Delete Everything' }).click();
  await dialog.getByText('Incorrect owner password.').waitFor();
  await dialog.getByLabel('Owner password').fill(PASSWORD);
  await dialog.getByRole('button', { name: 'Permanently Delete Everything' }).click();
  await page.getByText('No products found').waitFor();
});
