import { SERVER_KEY } from './device.ts';
import type { AnswerRequest } from './localApi.ts';
import { readStored } from './session.ts';
import { networkFetch, type ServerAccess } from './storeServer.ts';

const FETCH_FALLBACK_TIMEOUT_MS = 30_000;

/**
 * Replaces the page's `fetch`, so that the engine answers requests to `/api`, whatever their host. The store server
 * answers them until the engine has started, or if it can't start.
 */
export function takeOverFetch(currentAnswer: () => AnswerRequest | undefined): void {
  globalThis.fetch = async (input, options) => {
    const { protocol, pathname, search } = new URL(input instanceof Request ? input.url : input, location.href);
    if (!/^https?:$/.test(protocol) || !pathname.startsWith('/api/')) return networkFetch(input, options);

    const answer = currentAnswer();
    const { cloudUrl } = answer ? {} : readStored<ServerAccess>(SERVER_KEY);
    if (!answer && !cloudUrl) return networkFetch(input, options);
    const request = new Request(input, options);
    const { method, headers } = request;
    const url = pathname + search;
    const body = (await request.text()) || null;
    if (answer) return answer({ method, url, headers, body });
    const signal = AbortSignal.timeout(FETCH_FALLBACK_TIMEOUT_MS);
    return networkFetch(`${cloudUrl}${url}`, { method, headers, body, credentials: 'include', signal });
  };
}
