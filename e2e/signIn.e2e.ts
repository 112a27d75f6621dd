/*
 * Tests how people get into the shop and out of it, in a real browser against one shop shared by
 * all tests here. There are two levels: the owner's account, entered with an email address, and
 * below it the staff login with a username. Signing out of the second leads back to “Staff Login”
 * while the browser stays linked to the account, and many tests use this to switch persons.
 * Requests are blocked, delayed or answered by the test itself to imitate lost connections, ended
 * shifts and unsuitable browsers. The helpers at the end hold the common steps.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PASSWORD } from '../src/server/testing.ts';
import { type OpenShop, openShop, scan } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Noodles', pricePiece: 10, barcodes: [NOODLES] });
});
/**
 * The hook above can use this constant although it is declared later, because its callback runs
 * only after the whole module has been evaluated.
 */
const NOODLES = '4800016000028';
afterAll(() => open.close());

test('a new owner can create an account, sign in as staff and sign out', async () => {
  // The test reads the clipboard back, which needs these permissions.
  const page = await open.newPage({ permissions: ['clipboard-read', 'clipboard-write'] });
  await page.goto('/');
  await page.getByRole('button', { name: 'No account yet? Create one' }).click();
  const form = {
    'Full Name': 'Carmen Dela Cruz',
    'Business Name': 'Carmen’s Store',
    'Email Address': 'carmen@example.com',
    Password: 'my own secret',
    'Confirm Password': 'my own secret',
  };
  // Without the exact match, “Password” would also find “Confirm Password”, and a locator that
  // matches two fields makes fill fail.
  for (const [label, text] of Object.entries(form)) await page.getByLabel(label, { exact: true }).fill(text);
  await page.getByRole('button', { name: 'Create Account' }).click();

  const copied: string[] = [];
  // The clipboard holds one text at a time, so it is read after each click. The username ends up
  // in copied[0] and the password in copied[1].
  for (const name of ['Copy username', 'Copy password']) {
    await page.getByRole('button', { name }).click();
    copied.push(await page.evaluate(() => navigator.clipboard.readText()));
  }
  await page.getByRole('button', { name: 'Got it — Continue' }).click();
  await signIn(page, copied[0], copied[1]);
  await page.getByRole('dialog', { name: 'Welcome to Orvek, Carmen’s Store!' }).waitFor();
  await page.keyboard.press('Enter');
  // Waiting for the step's text before pressing Enter makes sure that each key press moves the
  // tour on by one step. The seventh closes it.
  for (let step = 1; step <= 7; step++) {
    await page.getByText(`Step ${step} of 7`).waitFor();
    await page.keyboard.press('Enter');
  }
  await page.getByText('Step').waitFor({ state: 'detached' });

  await page.reload();
  await page.getByRole('link', { name: 'Customers' }).click();
  await signOut(page);
  // The next cashier types at once, without a click into the field.
  await page.keyboard.type('ana', { delay: 90 });
  expect(await page.getByLabel('Username').inputValue()).toBe('ana');
  await page.reload();
  await page.getByText('Staff Login').waitFor();
  // The password of the owner's account must not open the staff login, which has a password of its
  // own.
  await signIn(page, copied[0], 'my own secret');
  await page.getByText('Invalid username or password').waitFor();
});

test('an owner who lost the staff login can get a new one, and copy it even without HTTPS', async () => {
  const owner = { email: 'dina@example.com', password: 'my own secret' };
  // The account is registered by a direct request, so the staff login given out at that time is
  // never shown in this browser.
  await open.shop.browser().post('/api/orvek/register', { ...owner, fullName: 'Dina', businessName: 'Dina’s' });
  const page = await open.newPage();
  // The clipboard object has to be gone before the page's own scripts run, so that copying must
  // work without it.
  await page.addInitScript(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }));
  await page.goto('/');
  const giveAccount = async (act: string) => {
    await page.getByLabel('Email Address').fill(owner.email);
    await page.getByLabel('Password', { exact: true }).fill(owner.password);
    await page.getByRole('button', { name: act }).click();
  };
  // Pasting is the only way the password gets into the field here, so reaching “Online” proves
  // that the copy worked. The username is always “admin”.
  const signInWithCopy = async () => {
    await page.getByRole('button', { name: 'Copy password' }).click();
    await page.getByRole('button', { name: 'Got it — Continue' }).click();
    await page.getByLabel('Username').fill('admin');
    await page.getByLabel('Password', { exact: true }).press('Control+V');
    await page.keyboard.press('Enter');
    await page.getByText('Online').waitFor();
  };
  await giveAccount('Sign In with Orvek');
  await page.getByText('The one shown before no longer works.').waitFor();
  await signInWithCopy();
  await page.getByRole('button', { name: 'Skip' }).click();

  await signOut(page);
  // The second way to a new login starts from the staff sign-in and asks for the account's email
  // address and password again.
  await page.getByRole('button', { name: 'Owner: get a new admin login' }).click();
  await giveAccount('Get New Login');
  await signInWithCopy();
});

test('a till that was signed out of its account keeps the cart for a new sign-in to the same account only', async () => {
  const page = await signedInPage();
  await openRegister(page);
  await scan(page, NOODLES);
  await page.getByRole('button', { name: 'Charge ₱10.00' }).waitFor();
  await signOut(page);
  // Somebody who only wants to change cashiers presses the wrong button.
  await page.getByRole('button', { name: 'Sign in with a different account' }).click();
  await page.getByRole('dialog').getByText('To change cashiers only, press Cancel').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Without cookies the server no longer knows this browser, but the tab's session storage
  // survives, as it does not belong to the cookies.
  await page.context().clearCookies();
  await signIn(page, 'admin', PASSWORD);
  await page.getByText('This till was signed out of your Orvek Account.').waitFor();
  await signInTo(page);
  // One pack of noodles at ₱10 was scanned before the sign-out, so the same total shows that the
  // cart came back.
  await page.getByRole('button', { name: 'Charge ₱10.00' }).waitFor();

  const other = { email: 'other@example.com', password: 'my own secret' };
  await open.shop.browser().post('/api/orvek/register', { ...other, fullName: 'Eva', businessName: 'Eva’s' });
  await signOut(page);
  await page.getByRole('button', { name: 'Sign in with a different account' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByLabel('Email Address').fill(other.email);
  await page.getByLabel('Password', { exact: true }).fill(other.password);
  await page.getByRole('button', { name: 'Sign In with Orvek' }).click();
  await page.getByRole('button', { name: 'Got it — Continue' }).click();
  await page.getByText('Staff Login').waitFor();
  // The cart still held the noodles when the account was changed. An empty list shows that nothing
  // passed from one shop to the other.
  expect(await page.evaluate(() => sessionStorage.getItem('orvek_cart'))).toBe('[]');
});

test('signing out in one tab signs out in every tab', async () => {
  const page = await signedInPage();
  // A tab from the same context shares cookies and storage with the first, as two tabs of one
  // browser do.
  const otherTab = await page.context().newPage();
  await otherTab.goto('/');
  await otherTab.getByText('Online').waitFor();
  await signOut(page);
  await otherTab.getByText('Staff Login').waitFor();
});

test('a cashier whose login is disabled during work is signed out', async () => {
  const owner = await open.shop.signedIn();
  const cashier = await open.shop.signedIn('cashier');
  const page = await open.pageOf(cashier, '/');
  await page.getByText('Online').waitFor();
  await owner.put(`/api/users/${cashier.user.id}`, { active: false });
  // The till notices this at the latest when it reads its register again.
  await page.getByText('This login was disabled.').waitFor();
  // The reason has to survive a reload, or the cashier would face a bare sign-in form.
  await page.reload();
  await page.getByText('This login was disabled.').waitFor();
});

test('a sign-out without a connection outlasts a reload', async () => {
  const page = await signedInPage();
  // The logout request never reaches the server, so at first the session goes on there and only
  // the browser knows of the sign-out.
  await page.route('**/api/auth/logout', (route) => route.abort());
  await signOut(page);
  await page.reload();
  await page.getByText('Staff Login').waitFor();

  await page.unroute('**/api/auth/logout');
  await page.reload();
  await page.getByText('Staff Login').waitFor();
  // The request is sent from within the page, with its cookies. Status 401 shows that the sign-out
  // has reached the server by now, since hiding the session in the browser would not change this
  // answer.
  expect(await page.evaluate(async () => (await fetch('/api/auth/me')).status)).toBe(401);
});

test('staff whose shift is over are signed out and see why', async () => {
  const { user } = await open.shop.signedIn('cashier');
  // The page first signs in as the administrator, because that also links the browser to the
  // account. After the sign-out, the cashier needs only the staff login.
  const page = await signedInPage();
  await signOut(page);
  const status = { locked: true, scheduleWindow: '08:00–12:00' };
  await page.route('**/api/attendance/schedule-lock-check?*', (route) => route.fulfill({ json: status }));
  await signIn(page, user.username, PASSWORD);
  await page.getByText('Your schedule today is 08:00–12:00.').waitFor();
});

test('after the shift of the last person, the next one finds nothing of it in any tab', async () => {
  const { user } = await open.shop.signedIn('cashier');
  const page = await signedInPage();
  await signOut(page);
  // The handler below reads this variable at each request, so changing it changes the next answer.
  // The route is set on the context and therefore applies to the second tab too.
  let locked = false;
  await page
    .context()
    .route('**/api/attendance/schedule-lock-check?*', (route) =>
      route.fulfill({ json: { locked, scheduleWindow: null } }),
    );
  await signInDuringShift(page, user.username);
  await page.getByRole('link', { name: 'Customers' }).click();
  await page.getByRole('button', { name: '+ New Customer' }).click();
  await page.getByRole('textbox', { name: 'Name' }).fill('Aling Nena');
  await page.keyboard.press('Escape');
  locked = true;
  // The event makes the page check the schedule again at once, as it does when somebody returns to
  // the tab.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('Schedule locked').waitFor();

  // This has to come before the next sign-in, which would otherwise get the answer “locked” as
  // well.
  locked = false;
  const otherTab = await page.context().newPage();
  await otherTab.goto('/');
  await signIn(otherTab, 'admin', PASSWORD);
  // The click is in the first tab, where “Aling Nena” was typed. That tab must have followed the
  // sign-in made in the other one, and its form must be empty.
  await page.getByRole('button', { name: '+ New Customer' }).click();
  expect(await page.getByRole('textbox', { name: 'Name' }).inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await signOut(otherTab);
  await page.getByText('Staff Login').waitFor();
  expect(await page.getByText('Schedule locked').isVisible()).toBe(false);
});

test('a cashier whose shift ends during a sale can finish it first', async () => {
  const { user } = await open.shop.signedIn('cashier');
  const page = await signedInPage();
  await signOut(page);
  let locked = false;
  // A function, so that each request gets the value that “locked” has at that moment.
  const answer = () => ({ json: { locked, scheduleWindow: null } });
  await page.route('**/api/attendance/schedule-lock-check?*', (route) => route.fulfill(answer()));
  await signInDuringShift(page, user.username);
  await openRegister(page);
  await scan(page, NOODLES);
  await page.getByRole('button', { name: 'Charge ₱10.00' }).waitFor();
  locked = true;
  // Listening starts before the event is sent, because an answer that arrived earlier would be
  // missed. The next scan then has to wait for the answer, or it would show nothing about a sale
  // after the end of the shift.
  const asked = page.waitForResponse('**/api/attendance/schedule-lock-check?*');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await asked;
  await scan(page, NOODLES);
  await page.getByRole('button', { name: 'Charge ₱20.00' }).click();
  await page.getByRole('button', { name: 'Confirm Sale' }).waitFor();
  // Two packs at ₱10 make ₱20, so ₱50 in cash gives the ₱30.00 change expected below.
  await page.keyboard.type('50');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog', { name: 'Sale Complete!' }).getByText('₱30.00').first().waitFor();
  // With the sale complete, nothing holds the sign-out back any longer, and the next scan must not
  // start a new sale.
  await scan(page, NOODLES);
  await page.getByText('You are not scheduled to work today.').waitFor();
});

test('a browser that nobody touches signs out after twelve hours', async () => {
  const page = await open.newPage();
  // The clock is replaced before the page loads, so that the timers the page starts are under the
  // test's control.
  await page.clock.install();
  await signInTo(page);
  await page.clock.fastForward('11:00:00');
  // The movement counts as use and starts the twelve hours anew. After the next jump, 22.5 hours
  // have passed since the sign-in but only 11.5 since the movement, so the page stays signed in.
  // Another 32 minutes make 12 hours and 2 minutes, which is over the limit.
  await page.mouse.move(5, 5);
  await page.clock.fastForward('11:30:00');
  expect(await page.getByText('Staff Login').isVisible()).toBe(false);
  // The computer was asleep and has no connection yet.
  await page.route('**/api/auth/logout', (route) => route.abort(), { times: 1 });
  await page.clock.fastForward('00:32:00');
  const reason = page.getByText('This browser was not used for 12 hours.');
  await reason.waitFor();
  await page.reload();
  await reason.waitFor();
});

test('a page receives changes from elsewhere, also after the server was restarted', async () => {
  const page = await signedInPage();
  const owner = await open.shop.signedIn();
  // Each wait is created before the change that causes the request, because a response that came
  // earlier would not be noticed.
  const settingsRead = () => page.waitForResponse('**/api/settings');

  let read = settingsRead();
  await owner.put('/api/settings', { storeName: 'New name' });
  await read;

  read = settingsRead();
  // The restart is not awaited yet, since “Reconnecting…” can be seen only while the server is
  // away. After the reconnection the page must read the settings again, as it may have missed
  // changes in between.
  const restarted = open.shop.restart();
  await page.getByText('Reconnecting…').waitFor();
  await restarted;
  await page.getByText('Online').waitFor();
  await read;
});

test('a screen that fails to load leaves the other screens usable', async () => {
  const page = await signedInPage();
  // This makes the code of a single screen fail to load, while the rest of the app is already
  // running.
  await page.route(/booksPage/, (route) => route.abort());
  await page.getByRole('link', { name: 'Books' }).click();
  await page.getByText('Something went wrong').waitFor();
  await page.getByRole('link', { name: 'Customers' }).click();
  await page.getByRole('heading', { name: 'Customers' }).waitFor();
});

test('a screen that failed to load without a connection opens once the connection is back', async () => {
  const page = await signedInPage();
  await page.context().setOffline(true);
  await page.getByRole('link', { name: 'Books' }).click();
  await page.getByText('This page opens automatically when the connection is back.').waitFor();
  // Nothing is clicked after this line, so the screen has to open by itself.
  await page.context().setOffline(false);
  await page.getByRole('heading', { name: 'Profit & Loss' }).waitFor();
});

test('the sign-in page loads less than 210 KB, so that it opens fast on a slow connection', async () => {
  const page = await open.newPage();
  await page.goto('/');
  await page.getByLabel('Email Address').waitFor();
  // Adds up the bytes of scripts and styles as they were transferred, before decompression. The
  // instanceof check is there for the types, because the list is declared with a more general
  // entry that has no size.
  const sizes = await page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .map((file) => (file instanceof PerformanceResourceTiming ? file.encodedBodySize : 0)),
  );
  const sum = sizes.reduce((total, size) => total + size, 0);
  // Guards the limit below: if no file matched or no size was reported, a sum of 0 would pass it
  // unnoticed.
  expect(sum).toBeGreaterThan(0);
  expect(sum).toBeLessThan(210_000);
  // The emoji font is fetched once somebody signs in, not when the first emoji is shown, because the connection may be
  // gone by then.
  const outlines = (page: Page) =>
    page.evaluate(() => performance.getEntriesByType('resource').filter(({ name }) => /pictograms/.test(name)).length);
  expect(await outlines(page)).toBe(0);
  const till = await signedInPage();
  await expect.poll(() => outlines(till)).toBeGreaterThan(0);
});

test('a phone that was opened without HTTPS says where to go, before anybody signs in', async () => {
  // The link expected below must show the address given here.
  await open.shop.restart({ phoneUrl: 'https://phone.example.com' });
  const page = await open.newPage({ baseURL: open.shop.phoneUrl });
  // A browser treats some plain HTTP addresses, such as localhost, as secure, so the test sets the
  // flag itself.
  await page.addInitScript(() => Object.defineProperty(globalThis, 'isSecureContext', { value: false }));
  await page.goto('/');
  await page.getByRole('link', { name: 'https://phone.example.com' }).waitFor();
  // The sign-in form must be there as well: the notice does not take its place.
  await page.getByLabel('Email Address').waitFor();
});

test('a browser without file storage gets a message that says what to do', async () => {
  const page = await open.newPage({ baseURL: open.shop.phoneUrl });
  await page.addInitScript(() => Object.defineProperty(navigator, 'storage', { value: undefined }));
  await page.goto('/');
  await page.getByText('update it, or use another one').waitFor();
});

test('a private tab without file storage suggests a normal one', async () => {
  const page = await open.newPage({ baseURL: open.shop.phoneUrl });
  // Kept as text because it is needed in two places. An init script runs in pages but not in
  // workers, so the route below puts the same line in front of the worker's own code.
  const refuse = `StorageManager.prototype.getDirectory = () => Promise.reject(new Error('an unknown transient reason'));`;
  await page.addInitScript(refuse);
  await page.route('**/worker-*.js', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: refuse + (await response.text()) });
  });
  await page.goto('/');
  await page.getByText('If it is a private tab, open the shop in a normal one.').waitFor();
});

test('a page that does not start says why', async () => {
  const page = await open.newPage();
  await page.clock.install();
  await page.route('**/assets/*.js', (route) => route.abort());
  // The token is in the address so that the test can check that the log leaves it out.
  await page.goto('/?token=secret');
  await page.clock.runFor(10_000);
  const log = await page.getByText('app did not mount within 10s').innerText();
  expect(log).toMatch(/RESOURCE FAILED TO LOAD: .*\/assets\/index-.*\.js/);
  expect(log).not.toContain('secret');
});

test('the notice about a slow connection goes away once the page has loaded', async () => {
  const page = await open.newPage();
  await page.clock.install();
  // The promise runs its callback at once, so “arrive” is the real resolve function before any
  // request is held. The empty function only gives the variable a value until then.
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await page.route('**/assets/index-*.js', async (route) => {
    await arrived;
    await route.continue();
  });
  // The default is to wait for the load event, which cannot come while the script is held back, so
  // goto would hang here.
  await page.goto('/', { waitUntil: 'commit' });
  // The root is still empty and therefore not visible, so the wait is for its presence only.
  await page.locator('#root').waitFor({ state: 'attached' });
  await page.clock.runFor(10_000);
  const notice = page.getByText('the connection is slow');
  await notice.waitFor();
  arrive();
  await page.clock.resume();
  await notice.waitFor({ state: 'detached' });
  await page.getByLabel('Email Address').waitFor();
});

async function signedInPage() {
  const page = await open.newPage();
  await signInTo(page);
  return page;
}

/** Signs in to the shop of these tests as its administrator. */
async function signInTo(page: Page) {
  // Two sign-ins follow each other: the account links the browser to the shop, then the staff
  // login opens it.
  await page.goto('/');
  await page.getByLabel('Email Address').fill('owner2@example.com');
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.getByRole('button', { name: 'Sign In with Orvek' }).click();
  await signIn(page, 'admin', PASSWORD);
  await page.getByText('Online').waitFor();
}

/**
 * Call this with the administrator's page already open. The amount is typed without a click, so
 * the dialog must be there first, or the keys would go elsewhere.
 */
async function openRegister(page: Page) {
  await page.getByRole('button', { name: 'Open Register' }).click();
  await page.getByRole('dialog', { name: 'Open Register' }).waitFor();
  await page.keyboard.type('1000');
  await page.keyboard.press('Enter');
  await page.getByText('Register opened').waitFor();
}

/**
 * Does not wait for the outcome, because some callers expect a refusal. The empty defaults allow
 * an array element that the types consider possibly missing.
 */
async function signIn(page: Page, username = '', password = '') {
  await page.getByLabel('Username').fill(username);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
}

/** Signs in and waits until the first check of the schedule is answered. Until then, the page starts no second one. */
async function signInDuringShift(page: Page, username: string) {
  const checked = page.waitForResponse('**/api/attendance/schedule-lock-check?*');
  await signIn(page, username, PASSWORD);
  await checked;
}

/**
 * Finds the menu by a title with “(admin)”, so it suits pages where the administrator is signed
 * in. It returns once the staff login is shown, and callers can fill it in directly.
 */
async function signOut(page: Page) {
  await page.getByTitle('(admin)').click();
  await page.getByRole('menuitem', { name: 'Logout' }).click();
  await page.getByText('Staff Login').waitFor();
}
