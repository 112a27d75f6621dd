/*
 * Feeds `readSnapshot` a small snapshot in byte pieces of several sizes and puts the parts
 * together again. The names hold quotes, brackets, commas and a sign of several bytes, which must
 * not be taken for structure or torn apart.
 */
import { expect, test } from 'vitest';
import { readSnapshot } from './snapshotReader.ts';

const snapshot = {
  orvekAccount: { id: 2, businessName: 'Aling Nena\\"s, [tindahan] ₱' },
  branches: [],
  products: Array.from({ length: 5 }, (_, id) => ({ id, name: `{"${id}",]`, barcodes: ['1', '2'], price: null })),
  windowed: true,
  pulledAt: '2026-12-23T01:00:00.000Z',
};

async function read(bytes: Uint8Array<ArrayBuffer>, chunk: number, partLength: number) {
  let at = 0;
  const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(controller) {
      if (at >= bytes.length) return controller.close();
      controller.enqueue(bytes.slice(at, at + chunk));
      at += chunk;
    },
  });
  const parts = [];
  for await (const part of readSnapshot(body, partLength)) parts.push(part);
  return parts;
}

test.each([
  [1, 0],
  [7, 50],
  [100, 0],
  [10_000, 10_000],
])('a snapshot that comes in pieces of %i bytes is read whole', async (chunk, partLength) => {
  for (const text of [JSON.stringify(snapshot), JSON.stringify(snapshot, null, 2)]) {
    const parts = await read(new TextEncoder().encode(text), chunk, partLength);
    const together: Record<string, unknown> = {};
    for (const { key, value } of parts) {
      const before = together[key];
      together[key] = Array.isArray(before) && Array.isArray(value) ? [...before, ...value] : value;
    }
    expect(together).toEqual(snapshot);
    // An undivided snapshot gives 5 parts, one for each member. Small part lengths split the list
    // of 5 products, which makes 4 + 5 = 9.
    expect(parts.length > 6).toBe(chunk < 1000);
  }
});

test('a snapshot that breaks off is an error', async () => {
  const bytes = new TextEncoder().encode(JSON.stringify(snapshot));
  // The cut falls inside the quoted date, so the object stays open. An empty body never opens one.
  await expect(read(bytes.slice(0, -20), 50, 0)).rejects.toThrow('cut off');
  await expect(read(new Uint8Array(), 50, 0)).rejects.toThrow('cut off');
});
