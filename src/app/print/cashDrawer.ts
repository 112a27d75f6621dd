declare global {
  interface OrvekDesktop {
    openCashDrawer?(): Promise<{ success?: boolean; printer?: string | null } | undefined>;
  }
}

export interface KickCashDrawerResult {
  result: 'ok' | 'error' | 'no_serial' | 'cancelled';
  /** The printer that got the command, if the desktop program tells it. */
  printer?: string | null;
}

/**
 * Opens the cash drawer, which is connected to the receipt printer. If the browser has no access to that printer yet,
 * it asks the cashier to choose one. Set `mayAsk` to false during a sale.
 */
export async function kickCashDrawer({ mayAsk = true } = {}): Promise<KickCashDrawerResult> {
  const shell = globalThis.orvekDesktop;
  if (shell?.openCashDrawer) {
    const answer = await shell.openCashDrawer();
    return { result: answer?.success === true ? 'ok' : 'error', printer: answer?.printer ?? null };
  }
  if (!('serial' in navigator)) return { result: 'no_serial' };
  const port = await choosePort(mayAsk);
  if (!port) return { result: 'cancelled' };
  return { result: (await sendKick(port)) ? 'ok' : 'error' };
}

/** The serial port that was allowed earlier, or one that the cashier chooses now. */
async function choosePort(mayAsk: boolean): Promise<SerialPort | undefined> {
  try {
    const [allowed] = await navigator.serial.getPorts();
    return allowed ?? (mayAsk ? await navigator.serial.requestPort() : undefined);
  } catch {
    return undefined;
  }
}

/** ESC/POS: reset, a pulse of 50 ms to either pin that a drawer may be wired to, end of line. */
export const DRAWER_KICK_BYTES = new Uint8Array([27, 64, 27, 112, 0, 25, 250, 27, 112, 1, 25, 250, 10]);

async function sendKick(port: SerialPort): Promise<boolean> {
  try {
    await port.open({ baudRate: 9600 });
    await write(port);
    await port.close();
    return true;
  } catch {
    await port.close().catch(() => {});
    return false;
  }
}

async function write(port: SerialPort) {
  const writer = port.writable?.getWriter();
  if (!writer) throw new Error('The port takes no data');
  try {
    await writer.write(DRAWER_KICK_BYTES);
  } finally {
    // A port with a writer can't be closed, and would still be in use next time.
    writer.releaseLock();
  }
}
