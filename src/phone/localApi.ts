import { buildDispatcher } from '../api/frame/dispatcher.ts';
import { JsonText, toResponse } from '../api/frame/response.ts';
import { apiRoutes } from '../api/routes.ts';
import { accountRoutes } from './accounts.ts';
import type { Device } from './device.ts';
import { atMost, phoneHost } from './host.ts';
import { managedDevices } from './managedDevices.ts';
import { Outbox } from './outbox.ts';
import { createOwnTables } from './ownTables.ts';
import { readMarker } from './pullMarker.ts';
import { SyncWorker } from './syncWorker.ts';
import { TextResponse } from './textResponse.ts';

/** Answers a request from within the page, as the store server would. */
export type AnswerRequest = (request: {
  method: string;
  url: string;
  headers: Headers;
  body: string | null;
}) => Promise<Response>;

export interface Engine {
  answer: AnswerRequest;
  sync: SyncWorker;
}

/**
 * Paths of records whose lists also show old ones. The phone reads those from the store server and can't change them.
 */
const WITH_OLD_RECORDS = /^\/api\/(orders|remittance|attendance)\/\d+/;
/** This refusal is sent with 409, because a 404 would mean that the record was deleted everywhere. */
const NOT_HERE = 'This record is not on this phone. If it is an old one, change it on a till.';

/**
 * Steps that must happen only once. Before one, the phone fetches the changes of other devices, because it refuses a
 * step only if it knows that somebody else has taken it. Edits are left out: a form that was opened before the fetch
 * would undo the fetched changes.
 */
const ONCE_ONLY =
  /^(POST|PATCH|DELETE) \/api\/(purchase-orders\/\d|orders\/\d+\/(refund|void)|z-readings|cash-funds\/(open|\d+\/adjust-ewallet))/;
const FETCH_BUDGET_MS = 2_000;

/** Builds the routes that answer the page, and the sync with the store server. */
export async function buildEngine(
  place: Omit<Device, 'marker'>,
  serverUrl: string,
  onNews: () => void,
): Promise<Engine> {
  const { database, session } = place;
  await createOwnTables(database);
  const device: Device = { ...place, marker: await readMarker(database, session.orvekAccountId) };
  const outbox = new Outbox(database);
  const sync = new SyncWorker(device, outbox, onNews);
  const host = phoneHost(device, outbox, sync);
  const accounts = accountRoutes(device, serverUrl, () => void sync.pullNext());
  const dispatch = buildDispatcher(apiRoutes(accounts, managedDevices), database, host);
  const answer: AnswerRequest = async ({ body: sent, ...request }) => {
    // `pullNext` also fetches in the pause after a failed sync, and again if a pull is already running: that one may have
    // begun before the change that matters.
    if (ONCE_ONLY.test(`${request.method} ${request.url}`)) await atMost(FETCH_BUDGET_MS, sync.pullNext());
    const result = await dispatch({ ...request, body: sent ?? undefined }, session);
    const { status, body, type, headers } = result;
    if (status === 404 && request.method !== 'GET' && WITH_OLD_RECORDS.test(request.url)) {
      return new TextResponse(JSON.stringify({ error: NOT_HERE }), 409);
    }
    if (type !== 'json' || body === undefined || body === null) {
      const response = toResponse(result);
      // The name of a downloaded file is in a header.
      for (const [name, value] of headers) response.headers.set(name, value);
      return response;
    }
    return new TextResponse(body instanceof JsonText ? body.text : JSON.stringify(body), status, headers);
  };
  return { answer, sync };
}
