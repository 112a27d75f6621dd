import { isMobileAppRuntime } from './phone.ts';

/**
 * Saves a file on the device: `saveFile('sales.csv', csv)`, `saveFile('everything.zip', blob)`. The phone app opens
 * the share menu if it can.
 */
export async function saveFile(name: string, content: string | Blob): Promise<void> {
  // The byte order mark tells spreadsheets that the file is UTF-8.
  const blob = typeof content === 'string' ? new Blob(['\uFEFF', content], { type: 'text/csv' }) : content;
  if (isMobileAppRuntime() && (await share(new File([blob], name, { type: blob.type })))) return;
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  // Release the data later, because some browsers read it only after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** Opens the share menu of the system. Returns true even if the person closes it without sharing. */
async function share(file: File): Promise<boolean> {
  if (!navigator.canShare?.({ files: [file] })) return false;
  try {
    await navigator.share({ files: [file] });
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError';
  }
}
