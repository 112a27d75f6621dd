import { withEmojiFont } from './emojiFont.ts';

declare global {
  interface OrvekDesktop {
    printContent?(html: string): Promise<{ success?: boolean } | undefined>;
    printToPDF?(html: string, fileName: string): Promise<PdfResult>;
  }
}

/**
 * Prints a document, through the desktop program if there is one, else with the browser's print dialog. Calls
 * `onPrinted`, or `onFailed` if nothing reached a printer. A dialog that the person cancels counts as printed.
 */
export function printHtml(html: string, onFailed = () => {}, onPrinted = () => {}): void {
  print(html).then((printed) => (printed ? onPrinted() : onFailed()), onFailed);
}

async function print(html: string): Promise<boolean> {
  const shell = globalThis.orvekDesktop;
  if (!shell?.printContent) return openPrintDialog(html);
  const result = await shell.printContent(await withEmojiFont(html));
  return result?.success === true;
}

/** Prints with the browser's dialog, even in the desktop program, so that the person can choose a printer or a file. */
export function printWithDialog(html: string, onFailed: () => void): void {
  openPrintDialog(html).then((printed) => printed || onFailed(), onFailed);
}

async function openPrintDialog(html: string): Promise<boolean> {
  const frame = hiddenFrame(await withEmojiFont(html));
  await new Promise((resolve) => {
    frame.addEventListener('load', resolve);
    document.body.append(frame);
  });
  const page = frame.contentDocument;
  if (!page || !frame.contentWindow) return false;
  await page.fonts.ready;
  cutRoll(page);
  printed?.remove();
  printed = frame;
  // Browsers name a PDF after the title of the window, not of the printed document.
  const { title } = document;
  document.title = page.title;
  frame.contentWindow.print();
  document.title = title;
  return true;
}

/** The last printed frame. It stays until the next one, because some phones still read it after `print()` returns. */
let printed: HTMLIFrameElement | undefined;

/**
 * A hidden frame for printing. It is sandboxed, so that no text typed by customers or suppliers can run as a script.
 */
function hiddenFrame(html: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.srcdoc = html;
  // Otherwise the Tab key could reach the frame, and the next scan would be lost.
  frame.tabIndex = -1;
  frame.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;border:0;opacity:0;pointer-events:none';
  return frame;
}

/**
 * Sets the page of receipt paper to the length of its text. Browsers can't do that themselves, and would print a letter
 * page. The page must be longer than wide, or it is printed sideways.
 */
function cutRoll(page: Document) {
  const roll = Number(page.documentElement.dataset.roll);
  if (!roll) return;
  const length = Math.max(roll, Math.ceil((page.body.getBoundingClientRect().bottom / 96) * 25.4) + 2);
  const style = page.createElement('style');
  style.textContent = `@page { size: ${roll}mm ${length}mm }`;
  page.head.append(style);
}

export interface PdfResult {
  success?: boolean;
  canceled?: boolean;
  error?: string;
}

/**
 * Saves a document as a PDF through the desktop program. Elsewhere it opens the print dialog, which can save a PDF,
 * too.
 */
export async function printToPdf(html: string, fileName: string): Promise<PdfResult> {
  const shell = globalThis.orvekDesktop;
  if (shell?.printToPDF) return shell.printToPDF(await withEmojiFont(html), fileName);
  printHtml(html);
  return { success: true };
}
