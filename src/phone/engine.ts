import { NOTHING_FETCHED, NOTHING_SENT } from '../domain/deviceSync.ts';
import { getDeviceId } from './device.ts';
import { takeOverFetch } from './fetchTakeover.ts';
import { forgetLostData, lostDataReason } from './lostData.ts';
import { keepPageOffline } from './offlinePage.ts';
import { type StartedEngine, startOfflineApi } from './startUp.ts';

// This script makes the page work without a connection on phones. It runs before the script of the application and
// starts the engine at once.

const stage = (text: string) => globalThis.__orvekBootStage?.(text);
stage('engine:script-loaded');

let engine: StartedEngine | undefined;
takeOverFetch(() => engine?.answer);

/** Connects the tabs of this device. They share its data, but only one at a time can have the database open. */
const tabs = new BroadcastChannel('orvek-device');
const TAKE_OVER = 'take-over';

let tellWaiting = () => {};
const openElsewhere = new Promise<void>((resolve) => {
  tellWaiting = resolve;
});

const ready = start();
globalThis.__orvekOffline = {
  ready,
  appVersion: '0.1.0',
  deviceId: getDeviceId(),
  engineError: null,
  pageError: null,
  async triggerSync() {
    return engine?.sync.triggerPullNow({ forceFull: true });
  },
  getPushState: () => engine?.sync.pushState ?? NOTHING_SENT,
  getPullState: () => engine?.sync.pullState ?? NOTHING_FETCHED,
  getDbRecovered: lostDataReason,
  forgetDbRecovered: forgetLostData,
  forgetRestored: () => void engine?.sync.forgetRestored(),
  openElsewhere,
  takeOver: () => tabs.postMessage(TAKE_OVER),
};

async function start() {
  stage('engine:startOfflineApi');
  engine = await startOfflineApi(tellWaiting);
  const { answer, close } = engine;
  tabs.onmessage = async ({ data }) => {
    if (data !== TAKE_OVER) return;
    await close();
    // After the reload this tab waits for the database.
    location.reload();
  };
  stage('engine:ready');
  return answer;
}

if (import.meta.env.PROD) {
  void keepPageOffline(ready, (reason) => {
    globalThis.__orvekOffline!.pageError = reason;
  });
}
