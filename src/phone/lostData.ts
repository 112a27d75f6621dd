import { readStored, storeObject } from './session.ts';

const KEY = 'orvek.offline.lostData';

/** Why this phone had to start again with an empty database. Stored until somebody has read it. */
export const lostDataReason = (): string | null => readStored<{ reason: string }>(KEY).reason ?? null;
export const noteLostData = (reason: string) => storeObject(KEY, { reason });
export const forgetLostData = () => storeObject(KEY, {});
