import { buildDispatcher } from '../api/frame/dispatcher.ts';
import { JsonText, toResponse } from '../api/frame/response.ts';
import { apiRoutes } from '../api/routes.ts';
import { accountRoutes } from './accounts.ts';
import type { Device } from './device.ts';
import { phoneHost } from './host.ts';
import { managedDevices } from './managedDevices.ts';
import { Outbox } from './outbox.ts';
import { createOwnTables } from './ownTables.ts';
import { readMarker } from './pullMarker.ts';
import { SyncWorker } from './syncWorker.ts';
import { TextResponse } from './textResponse.ts';

/** Answers a request from within the page, as the store server would. */
export type Answer = (request: {
  method: string;
  url: string;
  headers: Headers;
  body: string | null;
}) => Promise<Response>;

export interface Engine {
  answer: Answer;
  sync: SyncWorker;
}

/** Their lists also show what is older than the phone's data, as the store server answers it. */
const OF_LONG_LISTS = /^\/api\/(orders|remittance|attendance)\/\d+/;
/** Not 404, which says that it is gone everywhere. */
const NOT_HERE = 'This phone does not hold this record. If it is an old one, change it in the web app.';

/** Everything between the page and the device's data. */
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
  const answer: Answer = async ({ body: sent, ...request }) => {
    const result = await dispatch({ ...request, body: sent ?? undefined }, session);
    const { status, body, type, headers } = result;
    if (status === 404 && request.method !== 'GET' && OF_LONG_LISTS.test(request.url)) {
      return new TextResponse(JSON.stringify({ error: NOT_HERE }), 409);
    }
    if (type !== 'json' || body === undefined || body === null) {
      const response = toResponse(result);
      // A file comes with its name.
      for (const [name, value] of headers) response.headers.set(name, value);
      return response;
    }
    return new TextResponse(body instanceof JsonText ? body.text : JSON.stringify(body), status, headers);
  };
  return { answer, sync };
}
