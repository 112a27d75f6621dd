import { hash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, relative, sep } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

export type AnswerPage = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

/**
 * Serves the files of a folder, and index.html for the page's own routes. All files are read at the start, so that a
 * new version can be built while the shop is open. `address` is where people should open the page. It is written into
 * the page, for phones that open it without HTTPS.
 */
export function servePages(folder: string, address?: string): AnswerPage {
  const files = new Map(filesIn(folder).map((name) => [name, readPageFile(folder, name, address)]));

  return async (request, response) => {
    const name = nameOf(request.url ?? '/') ?? '';
    const file = files.get(name) ?? files.get('index.html');
    if (!files.has(name) && /^assets\/.*\.js$/.test(name)) answerGoneScript(request, response);
    else if (file) await send(request, response, file);
    else response.writeHead(503, { 'content-type': 'text/plain' }).end('The page has not been built yet.');
  };
}

/**
 * Responds to a request for a script that no longer exists, because the server was updated after the browser got the
 * page. Without its script the page would stay white, so it is reloaded. A page in which somebody already works is left
 * alone.
 */
function answerGoneScript({ headers }: IncomingMessage, response: ServerResponse): void {
  // A phone that copies the page for offline use gets a 404, because it must not store this text in place of the
  // script.
  const isCopied = headers['sec-fetch-dest'] === 'empty';
  response.writeHead(isCopied ? 404 : 200, { 'content-type': CONTENT_TYPES['.js'], 'cache-control': 'no-store' });
  response.end(`if (!globalThis.__orvekAppMounted) setTimeout(() => location.reload(), 500);
throw new Error('This page is of another version than the server.');`);
}

function filesIn(folder: string): string[] {
  try {
    return readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join('/'));
  } catch {
    return [];
  }
}

function nameOf(url: string): string | undefined {
  try {
    return decodeURIComponent(url.replace(/[?#].*/s, '')).slice(1);
  } catch {
    return undefined;
  }
}

interface PageFile {
  headers: Record<string, string>;
  tag: string;
  content: Buffer;
  /** The compressed content. Each encoding is made at the first request for it. */
  compressed: Partial<Record<Encoding, Promise<Buffer>>>;
}

function readPageFile(folder: string, name: string, address?: string): PageFile {
  const stored = readFileSync(join(folder, name));
  const isPage = address && extname(name) === '.html';
  const content = isPage
    ? Buffer.from(stored.toString().replace('</head>', `<meta name="address" content="${address}" /></head>`))
    : stored;
  const tag = `"${hash('sha256', content).slice(0, 20)}"`;
  const type = CONTENT_TYPES[extname(name)] ?? 'application/octet-stream';
  const headers: Record<string, string> = {
    'content-type': type,
    etag: tag,
    // Files with a hash in their name never change, so browsers may keep them.
    'cache-control': /^assets\/.*-[\w-]{8}\.\w+$/.test(name) ? 'public, max-age=31536000, immutable' : 'no-cache',
  };
  if (type.startsWith('text/html')) {
    headers['content-security-policy'] = contentSecurityPolicy(content.toString());
    headers['cross-origin-opener-policy'] = 'same-origin';
    // The address of a page may hold the secret of a mailed link.
    headers['referrer-policy'] = 'same-origin';
  }
  return { headers, tag, content, compressed: {} };
}

async function send(request: IncomingMessage, response: ServerResponse, file: PageFile): Promise<void> {
  for (const [name, value] of Object.entries(file.headers)) response.setHeader(name, value);
  if (request.headers['if-none-match'] === file.tag) {
    response.writeHead(304).end();
    return;
  }
  const encoding = COMPRESSIBLE.test(file.headers['content-type']!) ? encodingFor(request) : undefined;
  let { content } = file;
  if (encoding) {
    file.compressed[encoding] ??= compress[encoding](content);
    content = await file.compressed[encoding];
    response.setHeader('content-encoding', encoding);
  }
  response.setHeader('vary', 'accept-encoding');
  response.setHeader('content-length', content.length);
  response.end(content);
}

type Encoding = 'br' | 'gzip';

function encodingFor({ headers }: IncomingMessage): Encoding | undefined {
  const accepted = headers['accept-encoding'] ?? '';
  return /\bbr\b/.test(accepted.toString()) ? 'br' : /\bgzip\b/.test(accepted.toString()) ? 'gzip' : undefined;
}

const compress = {
  // Large files are compressed a little less. More would save a tenth of the bytes, but a phone's first start would
  // wait a second longer for its database engine.
  br: (content: Buffer) =>
    promisify(brotliCompress)(content, {
      params: { [constants.BROTLI_PARAM_QUALITY]: content.length > 1_000_000 ? 9 : 10 },
    }) as Promise<Buffer>,
  gzip: (content: Buffer) => promisify(gzip)(content, { level: 9 }) as Promise<Buffer>,
};

const COMPRESSIBLE = /^text\/|json|javascript|xml|wasm|font\/[ot]tf/;

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.otf': 'font/otf',
};

/**
 * Only the page's own scripts run, and it connects only to this server. The frame for printing inherits this policy,
 * and needs inline styles and data URLs.
 */
function contentSecurityPolicy(html: string): string {
  const scripts = [...html.matchAll(/<script(?![^>]*\ssrc=)[^>]*>(.*?)<\/script>/gis)];
  const hashes = scripts.map(([, script = '']) => `'sha256-${hash('sha256', script, 'base64')}'`);
  return [
    "default-src 'self'",
    ["script-src 'self' 'wasm-unsafe-eval'", ...hashes].join(' '),
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' data: blob:",
    "media-src 'self' data:",
    "font-src 'self' data:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'self'",
    "frame-ancestors 'none'",
  ].join('; ');
}
