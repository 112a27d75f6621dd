import { useQuery } from '@tanstack/react-query';
import type { CustomerDisplayAd } from '../../../domain/sales/customerDisplay.ts';
import { get, post, put, remove } from '../../shell/api.ts';
import { devicePlatform } from '../../shell/platform.ts';

/**
 * Asks for links to pictures and videos, so that browsers can cache them. Phones and the desktop app get the files in
 * the response itself, because such links may not work there.
 */
const media = () => (devicePlatform() === 'web' ? '?media=links' : '');

/** Fetches a `CustomerDisplayState` as JSON text. Undefined if that fails, for example because nobody is signed in. */
export async function fetchDisplayState(): Promise<string | undefined> {
  const base = globalThis.orvekDesktop?.apiBaseUrl ?? '';
  const answer = await fetch(`${base}/api/customer-display/state${media()}`, { credentials: 'include' }).catch(
    () => null,
  );
  return answer?.ok ? answer.text().catch(() => undefined) : undefined;
}

export const useAds = () =>
  useQuery({
    queryKey: ['customer-display-ads'],
    queryFn: () => get<CustomerDisplayAd[]>(`/api/customer-display/ads${media()}`),
  });

export type AdForm = Partial<Omit<CustomerDisplayAd, 'id' | 'createdAt'>>;
export const createAd = (form: AdForm) => post<CustomerDisplayAd>('/api/customer-display/ads', form);
export const updateAd = (id: number, form: AdForm) => put<CustomerDisplayAd>(`/api/customer-display/ads/${id}`, form);
export const deleteAd = (id: number) => remove(`/api/customer-display/ads/${id}`);

export const resyncAds = () =>
  post<{ dialect: string; result: Record<'scanned' | 'syncIdsMinted' | 'enqueued' | 'skipped', number> }>(
    '/api/customer-display/resync',
  );
export const mergeDuplicateAds = () =>
  post<{ backfilled: number; deleted: number }>('/api/customer-display/ads/dedupe');
