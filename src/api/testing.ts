import type { Database } from '../database/database.ts';
import { queries } from '../database/drizzle.ts';
import { branchesTable, orvekAccountsTable, usersTable } from '../database/schema/index.ts';
import { openTestDatabase } from '../database/testing/testDatabase.ts';
import type { OutboxEntry } from './frame/changes.ts';
import { buildDispatcher } from './frame/dispatcher.ts';
import { type Host, noFailureLimit } from './frame/host.ts';
import { Router } from './frame/router.ts';
import { StaffSession } from './frame/session.ts';
import { type Work, writingWork } from './frame/work.ts';
import { apiRoutes } from './routes.ts';

/** A device with a shop on it, without a server: a test sees here what is queued for other devices. */
export interface TestDevice {
  database: Database;
  /** The shop's account; account 3 is another one. */
  orvekAccountId: number;
  /** The main branch and a second one. */
  branchIds: [number, number];
  /** Everything queued for other devices since the last `takeOutbox`. */
  takeOutbox(): OutboxEntry[];
  /** The topics announced to the shop's screens, in order. */
  announced: string[];
  /** Sends a request as the shop's administrator. */
  // biome-ignore lint/suspicious/noExplicitAny: tests compare what they get
  ask(method: string, path: string, body?: unknown, headers?: HeadersInit): Promise<{ status: number; body: any }>;
  /** Runs a task in a transaction, like a writing handler, but without a route. */
  write<T>(task: (work: Work) => Promise<T>): Promise<T>;
}

export async function startTestDevice(changes: Partial<Host> = {}): Promise<TestDevice> {
  const database = await openTestDatabase();
  await openTestShops(database);

  let outbox: OutboxEntry[] = [];
  const announced: string[] = [];
  const host: Host = {
    deviceNumber: 1,
    legacyPasswordKey: '',
    async enqueue(_, entry) {
      outbox.push({ ...entry, payload: JSON.parse(JSON.stringify(entry.payload ?? null)) });
    },
    announce: (_, topic) => announced.push(topic),
    failures: noFailureLimit,
    isEmailConfigured: () => false,
    sendEmail: async () => undefined,
    ...changes,
  };
  const session = new StaffSession({ orvekAccountId: 2, userId: 2, userRole: 'admin', userName: 'Ana Reyes' });
  const dispatch = buildDispatcher(apiRoutes(Router(), Router()), database, host);
  return {
    database,
    orvekAccountId: 2,
    branchIds: [2, 1],
    takeOutbox() {
      const taken = outbox;
      outbox = [];
      return taken;
    },
    announced,
    async ask(method, path, sent, headers) {
      const { status, body } = await dispatch(
        { method, url: `/api${path}`, headers: new Headers(headers), body: sent },
        session,
      );
      return { status, body: body === undefined ? undefined : JSON.parse(JSON.stringify(body)) };
    },
    write: (task) => writingWork(database, { host, session, orvekAccountId: 2 }, task),
  };
}

/** Creates two businesses, 2 and 3, each with an administrator. Business 2 has a main branch and a second one. */
export async function openTestShops(database: Database, passwordHash = '-'): Promise<void> {
  const db = queries(database);
  for (const id of [2, 3]) {
    const email = `owner${id}@example.com`;
    await db.insert(orvekAccountsTable).values({ id, email, passwordHash, fullName: 'Owner', businessName: 'Shop' });
    await db.insert(usersTable).values({
      id,
      orvekAccountId: id,
      username: 'admin',
      passwordHash,
      fullName: 'Ana Reyes',
      role: 'admin',
    });
  }
  await db.insert(branchesTable).values([
    { id: 1, syncId: 'branch-1', orvekAccountId: 2, name: 'Annex' },
    { id: 2, syncId: 'branch-2', orvekAccountId: 2, name: 'Main', isMain: true },
    { id: 3, syncId: 'branch-3', orvekAccountId: 3, name: 'Elsewhere', isMain: true },
  ]);
}
