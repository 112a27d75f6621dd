import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { apiRoutes } from '../api/routes.ts';
import { openTestDatabase } from '../database/testing/testDatabase.ts';
import { accountRoutes } from './accounts.ts';
import { managedDevices } from './managedDevices.ts';
import { Sessions } from './sessions.ts';

const sessions = await Sessions.open(await openTestDatabase());
const routes = apiRoutes(accountRoutes(sessions, '', false), managedDevices(sessions)).flatten();

test('every route is in the route index, with exactly its guards', () => {
  const index = readFileSync(new URL('routes.txt', import.meta.url), 'utf8').split('\n');
  const lines = routes.map(({ method, path, chain }) => {
    const guards = chain.map(({ name }) => name).filter((name) => /^(require|role: )/.test(name));
    return `${method} /api${path} ${guards.join(' > ')}`.trimEnd();
  });
  expect(lines.filter((line) => !index.includes(line))).toEqual([]);
});

test('no route is hidden by an earlier one that takes all its requests', () => {
  const hidden = routes.filter(({ method, path }, at) =>
    routes.slice(0, at).some((before) => [method, 'ALL'].includes(before.method) && before.regex.test(path)),
  );
  expect(hidden.map(({ method, path }) => `${method} ${path}`)).toEqual([]);
});
