/*
 * Runs kickCashDrawer against a stubbed navigator with fake serial ports, and checks the bytes
 * sent, the result returned and whether the port is closed afterwards. Each test installs the
 * globals it needs, and the cleanup after it keeps them from leaking into the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { kickCashDrawer } from './cashDrawer.ts';

afterEach(() => {
  vi.unstubAllGlobals();
});

/** A serial port like the browser's: it can't be closed while it has a writer, nor opened twice. */
function port(write: () => Promise<void> = async () => {}) {
  const sent: number[][] = [];
  const writable = new WritableStream<Uint8Array>({
    write(bytes) {
      // Copied to a plain array, so that toEqual compares numbers and each write stays an entry of
      // its own.
      sent.push([...bytes]);
      return write();
    },
  });
  let open = false;
  return {
    sent,
    writable,
    async open() {
      if (open) throw new Error('already open');
      open = true;
    },
    async close() {
      if (writable.locked) throw new Error('locked');
      open = false;
    },
  };
}
const browserWith = (allowed: unknown[], requestPort = async () => allowed[0]) =>
  vi.stubGlobal('navigator', { serial: { getPorts: async () => allowed, requestPort } });

test('each call opens the drawer with a single write', async () => {
  const drawer = port();
  browserWith([drawer]);
  expect([await kickCashDrawer(), await kickCashDrawer()]).toEqual([{ result: 'ok' }, { result: 'ok' }]);
  const kick = [27, 64, 27, 112, 0, 25, 250, 27, 112, 1, 25, 250, 10];
  expect(drawer.sent).toEqual([kick, kick]);
});

test('a port is released after a failure', async () => {
  const drawer = port(() => Promise.reject(new Error('unplugged')));
  browserWith([drawer]);
  expect(await kickCashDrawer()).toEqual({ result: 'error' });
  // Throws "already open" unless the failed kick closed the port, which needs the writer's lock
  // released first.
  await drawer.open();
});

test('without a port the drawer stays closed, and the reason is returned', async () => {
  browserWith([], () => Promise.reject(new Error('closed the chooser')));
  expect(await kickCashDrawer()).toEqual({ result: 'cancelled' });
  vi.stubGlobal('navigator', {});
  expect(await kickCashDrawer()).toEqual({ result: 'no_serial' });
  // The desktop function is tried before the serial port, so this succeeds although navigator has
  // no serial.
  vi.stubGlobal('orvekDesktop', { openCashDrawer: async () => ({ success: true, printer: 'POS-58' }) });
  expect(await kickCashDrawer()).toEqual({ result: 'ok', printer: 'POS-58' });
});
