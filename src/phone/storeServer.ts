import type { CloudFetchResult } from '../api/frame/host.ts';

/**
 * The browser's own fetch, which reaches the network. The page's `fetch` is replaced by the engine, which answers
 * `/api` itself.
 */
export const networkFetch = globalThis.fetch.bind(globalThis);

/** The address of the store server, and the credentials by which it knows this device. */
export interface ServerAccess {
  cloudUrl: string;
  email: string;
  /** The device's own token; the typed password only while the device is being bound. */
  secret: string;
}

interface Question {
  /** A request with a body is sent as a POST with JSON. */
  body?: object;
  headers?: Record<string, string>;
  /** The time limit for the whole call, until the last byte. */
  timeoutMs?: number;
  /** If the server has neither answered nor proved reachable after this time, the call fails. */
  connectMs?: number;
}

const CALL_MS = 120_000;
const CONNECT_MS = 15_000;
/**
 * The limit for requests from screens is shorter, because somebody is waiting, and the phone can show its own data
 * instead.
 */
const CONNECT_MS_OF_SCREENS = 4_000;

/** Sends a request to the store server. Rejects only if there was no answer; an error status is an answer. */
export async function askServer(access: ServerAccess, path: string, question: Question = {}): Promise<Response> {
  const { body, headers, timeoutMs = CALL_MS, connectMs = CONNECT_MS } = question;
  const stop = new AbortController();
  const timeout = AbortSignal.timeout(timeoutMs);
  timeout.addEventListener('abort', () => stop.abort(timeout.reason));
  // A long answer is fine, but a server that can't be reached is given up early.
  let isWaiting = true;
  const doubt = setTimeout(async () => {
    const isThere = await isReachable(access, connectMs / 2);
    if (!isThere && isWaiting) stop.abort(new Error('no connection'));
  }, connectMs / 2);
  try {
    return await networkFetch(addressOf(access, path), {
      method: body ? 'POST' : 'GET',
      headers: { ...(body && { 'content-type': 'application/json' }), authorization: basicAuth(access), ...headers },
      body: body && JSON.stringify(body),
      credentials: 'omit',
      cache: 'no-store',
      signal: stop.signal,
    });
  } finally {
    isWaiting = false;
    clearTimeout(doubt);
  }
}

/** Whether the store server answers, and not a proxy in front of it or the sign-in page of somebody's network. */
export async function isReachable(access: Pick<ServerAccess, 'cloudUrl'>, timeoutMs = CONNECT_MS): Promise<boolean> {
  const signal = AbortSignal.timeout(timeoutMs);
  return networkFetch(addressOf(access, '/api/'), { method: 'HEAD', credentials: 'omit', signal }).then(
    ({ headers }) => !!headers.get('content-type')?.includes('json'),
    () => false,
  );
}

const addressOf = ({ cloudUrl }: Pick<ServerAccess, 'cloudUrl'>, path: string): string =>
  cloudUrl.replace(/\/+$/, '') + path;

/** Encodes the credentials in UTF-8, which `btoa` doesn't do. */
function basicAuth({ email, secret }: ServerAccess): string {
  const bytes = new TextEncoder().encode(`${email}:${secret}`);
  return `Basic ${btoa(String.fromCharCode(...bytes))}`;
}

/** Reads records from the store server that are older than this phone's data. */
export async function fetchJsonFromCloud(
  access: ServerAccess | undefined,
  pathAndQuery: string,
  timeoutMs: number,
  headers?: Record<string, string>,
): Promise<CloudFetchResult> {
  if (!access) return { ok: false, reason: 'Sync is not configured — sign in with your Orvek account first.' };
  try {
    const response = await askServer(access, pathAndQuery, { headers, timeoutMs, connectMs: CONNECT_MS_OF_SCREENS });
    if (response.ok) return { ok: true, data: await response.json() };
    return { ok: false, reason: `cloud ${pathAndQuery} responded ${response.status} ${response.status}` };
  } catch (error) {
    const { name, message } = error as Error;
    const isLate = name === 'TimeoutError';
    return {
      ok: false,
      reason: isLate ? `timed out reaching cloud after ${timeoutMs}ms` : `could not reach cloud: ${message}`,
    };
  }
}
