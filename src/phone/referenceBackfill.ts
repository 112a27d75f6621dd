import { remittanceReferenceIndexTable } from '../database/schema/index.ts';
import { storeArriving } from '../database/sync/arriving.ts';
import type { ArrivingRecord } from '../database/sync/arrivingRows.ts';
import type { Device } from './device.ts';
import { arrivalFromServer } from './pull.ts';
import { type PullMarker, storePullMarker } from './pullMarker.ts';
import { askServer, type ServerAccess } from './storeServer.ts';

const BACKFILL_CHUNK_LIMIT = 500;
const BACKFILL_CHUNK_DELAY_MS = 250;

let isRunning = false;

/**
 * Fetches the reference numbers with which remittances were first recorded, so that this phone also refuses a number
 * whose remittance is older than the phone's data. `marker` says how far this has come: an interrupted fetch goes on
 * there, and a complete one is not repeated.
 */
export async function fetchOldReferences(device: Device, access: ServerAccess, marker: PullMarker): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  try {
    const { orvekAccountId, deviceNumber } = marker;
    let { referencesAfter, referencesDone } = marker;
    while (!referencesDone && device.session.orvekAccountId === orvekAccountId) {
      const { rows, done } = await fetchPage(access, referencesAfter);
      referencesAfter = Number(rows.at(-1)?.id ?? referencesAfter);
      referencesDone = done || rows.length === 0;
      await device.database.withTransaction((tx) =>
        storeArriving(tx, remittanceReferenceIndexTable, rows, arrivalFromServer(marker), { keepKnown: true }),
      );
      await storePullMarker(device, { orvekAccountId, deviceNumber, referencesAfter, referencesDone });
      await new Promise((resolve) => setTimeout(resolve, BACKFILL_CHUNK_DELAY_MS));
    }
  } catch (error) {
    console.warn('[sync] the reference numbers are fetched on after the next pull:', error);
  } finally {
    isRunning = false;
  }
}

async function fetchPage(access: ServerAccess, afterId: number): Promise<{ rows: ArrivingRecord[]; done: boolean }> {
  const query = `afterId=${afterId}&limit=${BACKFILL_CHUNK_LIMIT}`;
  const response = await askServer(access, `/api/sync/remittance-reference-backfill?${query}`);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const { rows, done } = await response.json();
  return { rows, done: done === true };
}
