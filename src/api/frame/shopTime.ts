import type { Work } from './work.ts';

/**
 * The current time by the clock of the store server. Use it for times that are compared between devices, because a
 * phone's clock may be minutes off.
 */
export const shopTime = ({ host }: Pick<Work, 'host'>): number => host.now?.() ?? Date.now();
