import type { RouteRequest } from './request.ts';
import type { RouteResponse } from './response.ts';

/** Sends a stored picture or video. Browsers may cache it for good, because a changed one gets a new address. */
export function sendMedia(req: RouteRequest, res: RouteResponse, type: string, base64: string): RouteResponse {
  res.setHeader('content-type', type);
  res.setHeader('cache-control', 'private, max-age=31536000, immutable');
  res.setHeader('accept-ranges', 'bytes');
  const bytes = bytesOf(base64);
  // Safari only plays a video if the server answers range requests.
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(req.header('range') ?? '') ?? [];
  const start = Number(from);
  const end = Math.min(to ? Number(to) : Number.POSITIVE_INFINITY, bytes.length - 1);
  if (!from || start > end) return res.send(bytes);
  res.setHeader('content-range', `bytes ${start}-${end}/${bytes.length}`);
  return res.status(206).send(bytes.subarray(start, end + 1));
}

/** Decodes base64 with a plain loop: `Uint8Array.from` blocks the server for a second with a video. */
function bytesOf(base64: string): Uint8Array {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}
