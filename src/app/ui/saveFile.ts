import { isMobileAppRuntime } from './phone.ts';

/**
 * Hands a file over to the person: `saveFile('sales.csv', csv)`, `saveFile('everything.zip', blob)`. The phone app
 * can't download; there the system asks where the file shall go.
 */
export async function saveFile(name: string, content: string | Blob): Promise<void> {
  // Without the mark, spreadsheets take a text for one in the letters of Western Europe.
  const blob = typeof content === 'string' ? new Blob(['\uFEFF', content], { type: 'text/csv' }) : content;
  if (isMobileAppRuntime() && (await share(new File([blob], name, { type: blob.type })))) return;
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  // Not every browser has read it by the time the click returns.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** Whether the file was offered; who then changes their mind has had the choice. */
async function share(file: File): Promise<boolean> {
  if (!navigator.canShare?.({ files: [file] })) return false;
  try {
    await navigator.share({ files: [file] });
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError';
  }
}
