import { withPictograms } from './pictograms.ts';

declare global {
  interface OrvekDesktop {
    printContent?(html: string): Promise<{ success?: boolean } | undefined>;
    printToPDF?(html: string, fileName: string): Promise<PdfResult>;
  }
}

/**
 * Prints a whole document: through the desktop shell, else with the browser's dialog.
 * `onFailed` is told when nothing reached a printer, else `onPrinted`; a dialog that the user cancels is no failure.
 */
export function printHtml(html: string, onFailed = () => {}, onPrinted = () => {}): void {
  print(html).then((printed) => (printed ? onPrinted() : onFailed()), onFailed);
}

async function print(html: string): Promise<boolean> {
  const shell = globalThis.orvekDesktop;
  if (!shell?.printContent) return openPrintDialog(html);
  const result = await shell.printContent(await withPictograms(html));
  return result?.success === true;
}

/** With the browser's dialog in the desktop shell, too: there the user picks a printer, or a file. */
export function printWithDialog(html: string, onFailed: () => void): void {
  openPrintDialog(html).then((printed) => printed || onFailed(), onFailed);
}

async function openPrintDialog(html: string): Promise<boolean> {
  const frame = hiddenFrame(await withPictograms(html));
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
  // Browsers call the file after the window that prints, not after what is printed.
  const { title } = document;
  document.title = page.title;
  frame.contentWindow.print();
  document.title = title;
  return true;
}

/** Stays until the next print: some phones read a document only when their dialog is closed. */
let printed: HTMLIFrameElement | undefined;

/** The document may hold what customers and suppliers have typed: none of it ever runs. */
function hiddenFrame(html: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.srcdoc = html;
  // Else the Tab key leads into it, and what is scanned next goes nowhere.
  frame.tabIndex = -1;
  frame.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;border:0;opacity:0;pointer-events:none';
  return frame;
}

/**
 * Browsers know no page that is as long as its text, and would print a roll as a letter page. So it gets its length
 * here; a page wider than long would come out sideways.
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

/** Saves a document through the desktop shell; elsewhere the print dialog can do that. */
export async function printToPdf(html: string, fileName: string): Promise<PdfResult> {
  const shell = globalThis.orvekDesktop;
  if (shell?.printToPDF) return shell.printToPDF(await withPictograms(html), fileName);
  printHtml(html);
  return { success: true };
}
