import finishedSchema from 'virtual:finished-schema';
import { migrationBundle, runOfflineMigrations } from '../database/migrate.ts';
import { forgetOldMovements } from '../database/oldMovements.ts';
import { browserAccess, getDeviceId } from './device.ts';
import { buildEngine, type Engine } from './localApi.ts';
import { noteLostData } from './lostData.ts';
import { openDeviceDatabase } from './openDatabase.ts';
import { openSession, storeSession } from './session.ts';
import { loadShopClock } from './shopClock.ts';

export interface StartedEngine extends Engine {
  /** Closes the database after the running transactions, so that another tab can open it. */
  close(): Promise<void>;
}

export async function startOfflineApi(onWaiting: () => void): Promise<StartedEngine> {
  const stage = (text: string) => globalThis.__orvekBootStage?.(text);
  if (!isSecureContext) {
    const address = document.querySelector<HTMLMetaElement>('meta[name="address"]')?.content;
    const whatToDo = address ? `open ${address}` : "ask the person who runs the shop's server";
    throw new Error(`Phones need an address that begins with https:// — ${whatToDo}`);
  }
  if (!navigator.storage?.getDirectory) {
    throw new Error("this browser can't save the shop's data — update it, or use another one");
  }
  stage('bootstrap:openDb');
  const { database, recoveryReason } = await openDeviceDatabase(onWaiting).catch(async (error) => {
    // Some browsers store no files in a private tab. An iPhone then only reports an "unknown transient reason".
    await navigator.storage.getDirectory().catch(() => {
      throw new Error("This tab can't save the shop's data. If it is a private tab, open the shop in a normal one.");
    });
    throw error;
  });
  stage('bootstrap:migrate');
  const isNew = (await database.all('SELECT 1 FROM sqlite_schema LIMIT 1')).length === 0;
  const session = openSession();
  if (isNew && session.orvekAccountId) {
    noteLostData(recoveryReason ?? 'the browser has removed it');
    // If the phone still has its token, it fetches the staff again. Without the token nobody could sign in, so the
    // phone has to be bound again.
    const access = await browserAccess.read().catch(() => undefined);
    if (access) session.signOut('lostData');
    else session.clear();
  }
  if (isNew) await database.withTransaction((tx) => tx.exec(finishedSchema));
  await runOfflineMigrations(database, migrationBundle, { onStage: stage });
  await forgetOldMovements(database);

  stage('bootstrap:dispatcher');
  const place = { id: getDeviceId(), database, session, access: browserAccess, clock: loadShopClock() };
  const { answer, sync } = await buildEngine(place, location.origin, () =>
    dispatchEvent(new Event('orvek:pull-complete')),
  );
  sync.start();
  return {
    async answer(request) {
      const response = await answer(request);
      storeSession(session);
      return response;
    },
    sync,
    close: () => database.close(),
  };
}
