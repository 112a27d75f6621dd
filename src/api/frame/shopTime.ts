import type { Work } from './work.ts';

/**
 * Now, by the clock of the store server. What was done on several devices is compared by it: that of a phone may be
 * minutes off.
 */
export const shopTime = ({ host }: Pick<Work, 'host'>): number => host.now?.() ?? Date.now();
