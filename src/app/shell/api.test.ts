import { afterEach, expect, test, vi } from 'vitest';
import {
  ApiError,
  customFetch,
  filterQuery,
  get,
  getDeviceId,
  installEngineTransport,
  newEntryId,
  post,
  put,
  query,
  ResponseParseError,
  remove,
  setApiBaseUrl,
} from './api.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  setApiBaseUrl('');
});

function answerWith(body: BodyInit | null, init: ResponseInit & { type?: string } = {}) {
  const headers = new Headers(init.type ? { 'content-type': init.type } : {});
  const fetch = vi.fn(async (_url: string, _init: RequestInit) => {
    const response = new Response(body, { ...init, headers });
    if (!init.type) response.headers.delete('content-type');
    return response;
  });
  vi.stubGlobal('fetch', fetch);
  return (call = 0) => {
    const [url, sent] = fetch.mock.calls[call] ?? [];
    return { url, ...sent, headers: Object.fromEntries(new Headers(sent?.headers)) };
  };
}

test('a request sends its device, its time zone and its cookies', async () => {
  const sent = answerWith('{}', { type: 'application/json' });
  setApiBaseUrl('http://127.0.0.1:4000');
  await post('/api/orders', { total: 5 });
  expect(sent()).toMatchObject({
    url: 'http://127.0.0.1:4000/api/orders',
    method: 'POST',
    body: '{"total":5}',
    credentials: 'include',
    headers: { 'content-type': 'application/json', 'x-orvek-device-id': getDeviceId(), 'x-orvek-tz': 'Asia/Manila' },
  });

  await put('/api/cart/1/accept', undefined, { method: 'POST', headers: { 'X-Orvek-Device-Id': 'till-2' } });
  expect(sent(1)).toMatchObject({ method: 'PUT', headers: { 'x-orvek-device-id': 'till-2' } });
  expect(sent(1).headers).not.toHaveProperty('content-type');
  await expect(customFetch('/api/orders', { body: '{}' })).rejects.toThrow('GET requests cannot have a body.');
});

test.each([
  ['\uFEFF{"a":1}', 'application/json; charset=utf-8', { a: 1 }],
  ['   ', 'application/json', null],
  ['{"a":1}', undefined, '{"a":1}'],
  ['{"a":1}', 'application/problem+json', { a: 1 }],
  [null, undefined, null],
  ['%PDF', 'application/pdf', expect.any(Blob)],
])('the body %j of type %s is parsed', async (body, type, parsed) => {
  answerWith(body, { type });
  expect(await get('/api/x')).toEqual(parsed);
});

test('an answer that is not valid JSON throws a ResponseParseError', async () => {
  answerWith('<html>', { type: 'application/json', statusText: 'OK' });
  const error = await get('/api/x').catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(ResponseParseError);
  expect(error).toMatchObject({ rawBody: '<html>', message: expect.stringContaining('GET /api/x (200 OK) as JSON') });
});

test.each([
  ['{"error":"Sold out","title":"Refused"}', 'application/json', 'Sold out'],
  ['{"title":"Refused","detail":"Sold out"}', 'application/json', 'Refused — Sold out'],
  ['{"error":" "}', undefined, undefined],
  ['{broken', 'application/json', '{broken'],
  [`  ${'x'.repeat(1000)}`, 'text/html', `${'x'.repeat(299)}…`],
  [null, undefined, undefined],
])('a refusal is thrown as an ApiError with its reason (%#)', async (body, type, reason) => {
  answerWith(body, { type, status: 409, statusText: 'Conflict' });
  const error = await get('/api/x').catch((refusal: unknown) => refusal);
  expect(error).toBeInstanceOf(ApiError);
  expect(error).toMatchObject({ status: 409, message: `HTTP 409 Conflict${reason ? `: ${reason}` : ''}` });
});

test('an answer of a proxy while the server is stopped counts as no connection', async () => {
  answerWith('<html>', { type: 'text/html', status: 502 });
  await expect(get('/api/x')).rejects.toThrow(new TypeError('Failed to fetch'));
  answerWith('{"error":"Not available"}', { type: 'application/json', status: 503 });
  await expect(get('/api/x')).rejects.toBeInstanceOf(ApiError);
});

test('a server that does not answer is given up after 30 seconds', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit) => {
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  });
  const answer = expect(get('/api/x')).rejects.toThrow('Request timed out — check your connection and try again.');
  await vi.advanceTimersByTimeAsync(30_000);
  await answer;
});

test('a change keeps its idempotency key until it is answered', async () => {
  let answer: () => Promise<Response> = () => Promise.reject(new TypeError('Failed to fetch'));
  const names: unknown[] = [];
  vi.stubGlobal('fetch', (_url: string, { headers }: RequestInit) => {
    names.push(new Headers(headers).get('x-orvek-request-id'));
    return answer();
  });
  const send = (path: string, body: object) => post(path, body).catch(() => undefined);
  await send('/api/orders/1/void', { reason: 'Twice' });
  answer = async () => new Response('{}');
  // Another request is sent between the two tries.
  await send('/api/auth/verify-supervisor', {});
  await send('/api/orders/1/void', { reason: 'Twice' });
  await send('/api/orders/1/void', { reason: 'Twice' });
  const [lost, signature, again, later] = names;
  expect(again).toBe(lost);
  expect(new Set([lost, signature, later]).size).toBe(3);
});

test('a change keeps its idempotency key if another one is answered before its own answer is lost', async () => {
  const sent: { key: string | null; answer: (response?: Response) => void }[] = [];
  vi.stubGlobal('fetch', (_url: string, { headers }: RequestInit) => {
    const key = new Headers(headers).get('x-orvek-request-id');
    return new Promise<Response>((resolve, reject) => {
      sent.push({
        key,
        answer: (response) => (response ? resolve(response) : reject(new TypeError('Failed to fetch'))),
      });
    });
  });
  const print = post('/api/orders/1/reprint', {});
  const cancel = () => post('/api/orders/2/void', { reason: 'Twice' });
  const lost = cancel().catch(() => undefined);
  sent[0]!.answer(new Response('{}'));
  await print;
  sent[1]!.answer();
  await lost;
  const again = cancel();
  sent[2]!.answer(new Response('{}'));
  await again;
  expect(sent[2]!.key).toBe(sent[1]!.key);
});

test.each([
  ['this server', ''],
  ['another server', 'http://127.0.0.1:4000'],
])('a record whose answer from %s was lost keeps its id when somebody enters it again', async (_, baseUrl) => {
  setApiBaseUrl(baseUrl);
  let isLost = true;
  const bodies: unknown[] = [];
  vi.stubGlobal('fetch', async (_url: string, { body }: RequestInit) => {
    bodies.push(JSON.parse(String(body)));
    if (isLost) throw new TypeError('Failed to fetch');
    return new Response('{}');
  });
  const payIn = (id: string, amount: number) => post('/api/cash-funds/1/adjust', { id, amount }).catch(() => undefined);
  const [first, second, third] = [newEntryId(), newEntryId(), newEntryId()];
  await payIn(first, 500);
  isLost = false;
  await payIn(second, 200);
  await payIn(second, 500);
  await payIn(third, 500);
  expect(bodies.slice(1)).toEqual([
    { id: second, amount: 200 },
    { id: first, amount: 500 },
    { id: third, amount: 500 },
  ]);
});

test('query strings leave out missing values', () => {
  const filter = { from: '', status: 'R&D a', userId: 0, branchId: null, to: undefined };
  expect(query(filter)).toBe('?from=&status=R%26D+a&userId=0&branchId=null');
  expect(filterQuery(filter)).toBe('?status=R%26D+a&userId=0');
  expect([query(), query({ to: undefined }), filterQuery({ to: '' })]).toEqual(['', '', '']);
});

test('deleting a record that is already gone succeeds', async () => {
  answerWith('{"error":"not found"}', { type: 'application/json', status: 404 });
  await expect(remove('/api/holidays/7')).resolves.toBeUndefined();
  answerWith('{"error":"Still in use"}', { type: 'application/json', status: 409 });
  await expect(remove('/api/holidays/7')).rejects.toThrow(ApiError);
});

test('with an engine in the page no request uses the network', async () => {
  const engine = vi.fn(async () => new Response('[]', { headers: { 'content-type': 'application/json' } }));
  setApiBaseUrl('https://cloud.example');
  installEngineTransport(engine);
  expect(await get('/api/products')).toEqual([]);
  expect(engine).toHaveBeenCalledWith(expect.objectContaining({ method: 'GET', url: '/api/products', body: null }));
});
