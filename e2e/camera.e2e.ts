/*
 * Lets the app's scanner read real pixels: the browser's camera is replaced by a canvas with
 * barcodes painted on it. A test opens a page with openWithCamera, changes what lies before the
 * lens with holdUp, presses a scan button, and checks the cart, a search field or the product
 * editor. That order matters, because openWithCamera installs the global `camera` that holdUp
 * writes to and cameraIsOff reads. The tests share one shop and its two products, but each opens a
 * page of its own.
 */
import JsBarcode from 'jsbarcode';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

const NOODLES = '4801277000252';
/**
 * Twelve digits, where the noodles have thirteen, so barsOf draws the two products in different
 * formats, UPC and EAN13.
 */
const COOKIES = '012345678905';
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true };

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Instant Noodles', pricePiece: 15.25, barcodes: [NOODLES] });
  await owner.post('/api/products', { name: 'Cookies', pricePiece: 40, barcodes: [COOKIES] });
});
afterAll(() => open.close());

test('a phone sells what its camera reads, one product or several in a row', async () => {
  const cashier = await open.shop.signedIn('cashier');
  await cashier.post('/api/cash-funds/open', { openAmount: 0, deviceId: cashier.deviceId });
  const page = await openWithCamera(cashier, '/');
  const cart = page.getByRole('list', { name: 'Cart' });

  await holdUp(page, COOKIES);
  await page.getByRole('button', { name: 'Camera barcode scan' }).click();
  await cart.getByText('Cookies').waitFor();
  await cameraIsOff(page);

  // Neither product has this code, so the scan must add nothing, say so, and leave the number in
  // the search field.
  await holdUp(page, '4800016999994');
  await page.getByRole('button', { name: 'Camera barcode scan' }).click();
  await page.getByText('No product found for "4800016999994".').waitFor();
  expect(await page.getByLabel('Search or scan barcode').inputValue()).toBe('4800016999994');

  await holdUp(page, NOODLES);
  await page.getByRole('button', { name: 'Continuous barcode scan' }).click();
  await page.getByText('✓ Instant Noodles').waitFor();
  // The camera is still running here. Its next redraw, at most about 50 ms later, shows the new
  // code in the same stream.
  await holdUp(page, COOKIES);
  // One is in the cart already. More are added as long as the camera reads the code.
  await page.getByText(/✓ [2-9] × Cookies/).waitFor();
  await page.getByRole('button', { name: 'Done' }).click();
  await cameraIsOff(page);
  // The repeated reads of the cookies raise the quantity of one line, so noodles and cookies make
  // two items.
  expect(await cart.getByRole('listitem').count()).toBe(2);
});

test('only the barcode in the white frame counts, and the frame is in the middle', async () => {
  const page = await openWithCamera(await open.shop.signedIn(), '/inventory');
  // At this angle, the decoder finds only a code that isn't on the noodles, and the one of the cookies above them.
  await holdUp(page, NOODLES, { degrees: 30, above: COOKIES });
  await page.getByRole('button', { name: 'Scan a barcode to find a product' }).click();
  // currentTime is 0, and so falsy, until the video plays. The layout is measured only after that.
  await page.waitForFunction(() => document.querySelector('video')?.currentTime);
  const scanner = page.getByRole('dialog', { name: 'Scan barcode' });
  // On a phone that is held sideways, the address bar leaves only 280 pixels.
  for (const size of [PHONE.viewport, { width: 844, height: 280 }]) {
    await page.setViewportSize(size);
    const frame = (await scanner.locator('.border-3').boundingBox())!;
    const hint = (await scanner.getByText('Hold the barcode in the middle').boundingBox())!;
    const middle = [frame.x + frame.width / 2, frame.y + frame.height / 2];
    // For the upright phone the middle must be [195, 422], for the sideways one [422, 140].
    expect(middle.map(Math.round)).toEqual([size.width / 2, size.height / 2]);
    expect(hint.y).toBeGreaterThan(frame.y + frame.height);
    expect(hint.y + hint.height).toBeLessThan(size.height);
  }

  // Held straight, the noodles can be read. The smaller code above is still in the picture, but
  // must not end up in the search field.
  await holdUp(page, NOODLES, { above: COOKIES });
  await cameraIsOff(page);
  expect(await page.getByLabel('Search products').inputValue()).toBe(NOODLES);
});

test('the floating scan button of every screen opens the till and scans there', async () => {
  const cashier = await open.shop.signedIn('cashier');
  await cashier.post('/api/cash-funds/open', { openAmount: 0, deviceId: cashier.deviceId });
  const page = await openWithCamera(cashier, '/inventory');
  const button = page.getByRole('button', { name: 'Scan barcode', exact: true });
  expect(await button.count()).toBe(0);
  // A browser sends its own storage event only to other documents, so the page that changed the
  // setting is told by this custom event.
  await page.evaluate(() => {
    localStorage.setItem('orvek:floatingScanEnabled', '1');
    window.dispatchEvent(new CustomEvent('orvek:floating-scan-changed'));
  });
  await holdUp(page, NOODLES);

  // Hovering puts the pointer on the middle of the button, so the press that follows grabs it for
  // the drag.
  await button.hover();
  await page.mouse.down();
  await page.mouse.move(200, 300, { steps: 3 });
  await page.mouse.up();
  const { x, y } = (await button.boundingBox())!;
  // The box gives the corner of the button while the pointer held its middle, so the position is
  // compared in hundreds: an x from 150 up to 250 counts as 2.
  expect([x, y].map((at) => Math.round(at / 100))).toEqual([2, 3]);
  // Letting go after a drag must not count as a click, which would have left this screen.
  expect(new URL(page.url()).pathname).toBe('/inventory');

  await button.click();
  await page.getByRole('list', { name: 'Cart' }).getByText('Instant Noodles').waitFor();
});

test('a barcode can be scanned into a product, and its editor stays open', async () => {
  const page = await openWithCamera(await open.shop.signedIn(), '/inventory');
  await page.getByRole('button', { name: '+ Add Product' }).click();
  await page.getByLabel('Default Barcodes').fill('MINE-1\n');
  const scan = page.getByRole('button', { name: 'Scan a barcode to add' }).last();

  // Nothing has been held up on this page yet, so the scanner can't finish by itself before Cancel
  // is pressed.
  await scan.click();
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  await cameraIsOff(page);
  await holdUp(page, NOODLES);
  await scan.click();
  await page.getByRole('dialog', { name: 'Scan barcode' }).waitFor({ state: 'detached' });
  expect(await page.getByLabel('Default Barcodes').inputValue()).toBe(`MINE-1\n${NOODLES}`);
});

test('a camera that is allowed only after the scan was cancelled is turned off, and a refusal is explained', async () => {
  const page = await openWithCamera(await open.shop.signedIn(), '/inventory');
  const scan = page.getByRole('button', { name: 'Scan a barcode to find a product' });
  await page.evaluate(() => {
    const start = navigator.mediaDevices.getUserMedia;
    // Wraps the fake camera of openWithCamera: no track exists until the page gets the 'allowed'
    // event, which stands for the user's late consent.
    navigator.mediaDevices.getUserMedia = async () => {
      await new Promise((resolve) => window.addEventListener('allowed', resolve, { once: true }));
      return start();
    };
  });
  await scan.click();
  // While the scanner waits for the permission, it covers the page, so that nothing behind it looks usable.
  const ground = await page.getByRole('dialog').evaluate((dialog) => getComputedStyle(dialog).backgroundColor);
  expect(ground).toBe('rgb(0, 0, 0)');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.evaluate(() => window.dispatchEvent(new Event('allowed')));
  // Passes only if the late stream was really opened and then stopped, since cameraIsOff demands
  // at least one track.
  await cameraIsOff(page);

  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('Permission denied', 'NotAllowedError');
    };
  });
  await scan.click();
  await page.getByText('Camera permission was denied.').waitFor();
});

declare global {
  /** The fake camera: the barcodes in front of it, and the video tracks that were opened. */
  var camera: { codes: { bars: string; y: number; scale: number; degrees: number }[]; tracks: MediaStreamTrack[] };
}

async function openWithCamera(staff: Parameters<OpenShop['pageOf']>[0], path: string): Promise<Page> {
  // The page starts blank because an init script affects only documents loaded after it was added.
  // It runs again on every full load, which also empties `camera`.
  const page = await open.pageOf(staff, 'about:blank', PHONE);
  await page.addInitScript(() => {
    globalThis.camera = { codes: [], tracks: [] };
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
      const picture = canvas.getContext('2d')!;
      const draw = () => {
        picture.fillStyle = 'white';
        picture.fillRect(0, 0, 1280, 720);
        picture.fillStyle = 'black';
        for (const { bars, y, scale, degrees } of camera.codes) {
          // The origin moves to the middle of the code before turning and scaling, so the code
          // turns around its own centre. Without the reset below, these transforms would pile up
          // on the next code.
          picture.translate(640, y);
          picture.rotate((degrees * Math.PI) / 180);
          picture.scale(scale, scale);
          // Each 1 is a bar one unit wide. Both formats have 95 units, so subtracting 47 spreads
          // them evenly from -47 to 47.
          for (const { index } of bars.matchAll(/1/g)) picture.fillRect(index - 47, -20, 1, 40);
          picture.resetTransform();
        }
      };
      draw();
      // A canvas stream gets a new frame only when the canvas is painted, so it is repainted even
      // if the codes stay the same.
      setInterval(draw, 50);
      const stream = canvas.captureStream(20);
      camera.tracks.push(...stream.getTracks());
      return stream;
    };
  });
  await page.goto(path);
  return page;
}

/** Holds a barcode before the middle of the fake camera, and possibly a smaller one above it. */
async function holdUp(page: Page, barcode: string, { degrees = 0, above = '' } = {}) {
  // At scale 5 the bars are 200 pixels high, from 260 to 460. The code above, at scale 3, covers
  // 10 to 130, so the two don't touch.
  const codes = [{ bars: barsOf(barcode), y: 360, scale: 5, degrees }];
  if (above) codes.push({ bars: barsOf(above), y: 70, scale: 3, degrees: 0 });
  await page.evaluate((codes) => {
    camera.codes = codes;
  }, codes);
}

function barsOf(barcode: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  // Given a plain object instead of an element, JsBarcode stores the pattern of ones and zeros in
  // it and draws nothing.
  JsBarcode(drawn, barcode, { format: barcode.length === 12 ? 'UPC' : 'EAN13', flat: true });
  return drawn.encodings!.map(({ data }) => data).join('');
}

async function cameraIsOff(page: Page) {
  // `every` is true for an empty list, so without the length check this would pass before the
  // camera was ever opened.
  await page.waitForFunction(
    () => camera.tracks.length > 0 && camera.tracks.every(({ readyState }) => readyState === 'ended'),
  );
}
