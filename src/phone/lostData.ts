import { readStored, store } from './session.ts';

const KEY = 'orvek.offline.lostData';

/** Why the data of this phone was begun anew; kept until somebody has read it. */
export const lostDataReason = (): string | null => readStored<{ reason: string }>(KEY).reason ?? null;
export const noteLostData = (reason: string) => store(KEY, { reason });
export const forgetLostData = () => store(KEY, {});
