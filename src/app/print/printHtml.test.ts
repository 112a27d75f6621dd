import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { html } from '../../domain/html.ts';
import { rollDocument } from './paper.ts';
import { printHtml } from './printHtml.ts';

afterEach(() => {
  globalThis.orvekDesktop = undefined;
});

test.each([
  ['printed', async () => ({ success: true }), 0],
  ['refused', async () => ({ success: false }), 1],
  ['no answer', async () => undefined, 1],
  ['broken', () => Promise.reject(new Error('no printer')), 1],
])('onFailed is called only if the desktop program does not print: %s', async (_, printContent, failures) => {
  globalThis.orvekDesktop = { printContent };
  const onFailed = vi.fn();
  printHtml('<p>Receipt</p>', onFailed);
  await new Promise(setImmediate);
  expect(onFailed).toHaveBeenCalledTimes(failures);
});

let browser: Browser;
let page: Page;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
  page = await browser.newPage();
  const entry = fileURLToPath(new URL('./printHtml.ts', import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'printing' } },
  });
  const { code } = (built as Rolldown.RolldownOutput[])[0]!.output[0];
  await page.addScriptTag({ content: `${code}\nwindow.printHtml = printing.printHtml;` });
});
afterAll(() => browser.close());

/** The contents of the printed frame, and the name of its PDF. */
async function printed(document: string): Promise<{ paper: string; fileName: string }> {
  return page.evaluate(
    (text) =>
      new Promise((resolve, reject) => {
        const catchPrint = ({ target }: Event) => {
          const frame = target as HTMLIFrameElement;
          frame.contentWindow!.print = () =>
            resolve({
              paper: frame.contentDocument!.documentElement.outerHTML,
              fileName: window.document.title,
            });
        };
        window.document.addEventListener('load', catchPrint, { capture: true, once: true });
        (window as unknown as { printHtml: typeof printHtml }).printHtml(text, () => reject(new Error('not printed')));
      }),
    document,
  );
}

test('receipt paper is one page, as long as its text', async () => {
  const lines = Array.from({ length: 100 }, (_, at) => html`<p>${at}</p>`);
  const { paper } = await printed(rollDocument('Receipt', html`${lines}`));
  const sheet = await browser.newPage();
  await sheet.setContent(paper);
  const pdf = (await sheet.pdf({ preferCSSPageSize: true })).toString('latin1');
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(1);
  const [, width, length] = /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/
    .exec(pdf)!
    .map((points) => (Number(points) / 72) * 25.4);
  expect(width).toBeCloseTo(58, 0);
  // 100 lines of 7 pt with a line height of 1.2.
  expect(length).toBeGreaterThan(296);
  expect(length).toBeLessThan(305);
});

test('a PDF is named after the document, and the window keeps its title', async () => {
  await page.evaluate(() => {
    document.title = 'Purchases';
  });
  expect((await printed(rollDocument('PO-0001', html``))).fileName).toBe('PO-0001');
  expect(await page.title()).toBe('Purchases');
});

test('no script in a document runs', async () => {
  const attack =
    '<!doctype html><script>parent.ran = 1</script><img src="data:," onerror="parent.ran = 2"><p>Receipt</p>';
  expect((await printed(attack)).paper).toContain('Receipt');
  expect(await page.evaluate(() => 'ran' in window)).toBe(false);
});

test('emoji are printed with the outline font', async () => {
  const sheet = await browser.newPage();
  const loadedFonts = async (text: string) => {
    const { paper } = await printed(rollDocument('Receipt', html`<p><b>${text}</b></p>`));
    await sheet.setContent(paper);
    return sheet.evaluate(
      async () => [...(await document.fonts.ready)].filter((font) => font.status === 'loaded').length,
    );
  };
  expect(await loadedFonts('Birthday: +50 pts')).toBe(0);
  expect(await loadedFonts('🎂 Birthday: +50 pts')).toBe(1);
});
