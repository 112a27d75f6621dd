import { mkdirSync, mkdtempSync, openSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startServer } from './server.ts';
import { readServerSettings } from './settings.ts';

test('a start with damaged data fails, and advises to restore a backup', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'orvek-data-'));
  const settings = { ...readServerSettings({}), port: 0, phonePort: 0, host: '127.0.0.1', dataDir };
  const server = await startServer(settings);
  const [[page, size] = []] = await server.database.all(
    "SELECT rootpage, page_size FROM sqlite_schema, pragma_page_size WHERE name = 'session'",
  );
  await server.database.all('PRAGMA wal_checkpoint(TRUNCATE)');
  await server.close();
  const file = openSync(join(dataDir, 'orvek.db'), 'r+');
  writeSync(file, Buffer.alloc(Number(size), 'x'), 0, Number(size), (Number(page) - 1) * Number(size));
  await expect(startServer(settings)).rejects.toThrow(/is damaged\. First rename this folder/);
});

test('a start fails with advice if a container has made a folder in place of the database file', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'orvek-data-'));
  mkdirSync(join(dataDir, 'orvek.db'));
  const settings = { ...readServerSettings({}), port: 0, phonePort: 0, host: '127.0.0.1', dataDir };
  await expect(startServer(settings)).rejects.toThrow(/Check that orvek\.db in that folder is a file/);
});
