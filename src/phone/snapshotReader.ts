/** One member of a snapshot, or a part of a long list. */
export interface SnapshotPart {
  key: string;
  value: unknown;
}

/**
 * Lists are split into parts of about this many characters, because a sale waits while the phone stores a part, and
 * small phones have little memory.
 */
const PART_LENGTH = 200_000;

/**
 * Reads a JSON object while it is still arriving. Its lists come in parts, in their order, so that nobody has to hold a
 * whole business in memory, and a phone can sell while old sales are still on their way.
 */
export async function* readSnapshot(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  partLength = PART_LENGTH,
): AsyncGenerator<SnapshotPart> {
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  let text = '';
  /** The text before this place is no longer needed. */
  let start = 0;
  let at = 0;
  let depth = 0;
  let isQuoted = false;
  let list: string | undefined;

  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    text = text.slice(start) + chunk.value;
    at -= start;
    start = 0;
    for (; at < text.length; at++) {
      const sign = text[at];
      if (isQuoted) {
        if (sign === '\\') at++;
        else if (sign === '"') isQuoted = false;
      } else if (sign === '"') {
        isQuoted = true;
      } else if (sign === '{' || sign === '[') {
        depth++;
        if (depth === 1) start = at + 1;
        if (depth === 2 && sign === '[') {
          list = JSON.parse(text.slice(start, text.lastIndexOf(':', at)));
          start = at + 1;
        }
      } else if (sign === '}' || sign === ']') {
        depth--;
        if (depth === 1 && list !== undefined) {
          yield { key: list, value: JSON.parse(`[${text.slice(start, at)}]`) };
          list = undefined;
          start = at + 1;
        }
        if (depth === 0) yield* member(text.slice(start, at));
      } else if (sign === ',' && depth === 1) {
        yield* member(text.slice(start, at));
        start = at + 1;
      } else if (sign === ',' && depth === 2 && list !== undefined && at - start > partLength) {
        yield { key: list, value: JSON.parse(`[${text.slice(start, at)}]`) };
        start = at + 1;
      }
    }
  }
  if (depth > 0 || !text) throw new Error('the answer was cut off');
}

function* member(text: string): Generator<SnapshotPart> {
  if (!text.trim()) return;
  const [[key, value] = []] = Object.entries(JSON.parse(`{${text}}`));
  if (key !== undefined) yield { key, value };
}
