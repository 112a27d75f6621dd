declare global {
  interface OrvekDesktop {
    openCashDrawer?(): Promise<{ success?: boolean; printer?: string | null } | undefined>;
  }
}

export interface KickCashDrawerResult {
  result: 'ok' | 'error' | 'no_serial' | 'cancelled';
  /** The one that got the command, when the desktop shell names it. */
  printer?: string | null;
}

/** The drawer hangs on the receipt printer and opens at its command. */
export async function kickCashDrawer(): Promise<KickCashDrawerResult> {
  const shell = globalThis.orvekDesktop;
  if (shell?.openCashDrawer) {
    const answer = await shell.openCashDrawer();
    return { result: answer?.success === true ? 'ok' : 'error', printer: answer?.printer ?? null };
  }
  if (!('serial' in navigator)) return { result: 'no_serial' };
  const port = await choosePort();
  if (!port) return { result: 'cancelled' };
  return { result: (await sendKick(port)) ? 'ok' : 'error' };
}

export async function kickCashDrawerStatus(): Promise<KickCashDrawerResult['result']> {
  return (await kickCashDrawer()).result;
}

/** The port that the user has allowed before, else asks for one. */
async function choosePort(): Promise<SerialPort | undefined> {
  try {
    const [allowed] = await navigator.serial.getPorts();
    return allowed ?? (await navigator.serial.requestPort());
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
    // A port with a writer on it can't be closed, and would be taken at the next kick.
    writer.releaseLock();
  }
}
