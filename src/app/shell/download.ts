import { isPartial } from '../../domain/deviceSync.ts';
import { saveFile } from '../ui/index.ts';
import { customFetch } from './api.ts';

/**
 * Saves the file that a route returns, under its own name: `download('/api/books/export.csv?from=…')`. Don't use a
 * plain link, because it would bypass the phone's engine. It throws if the server refuses, and also if data may be
 * missing in the saved file.
 */
export async function download(path: string): Promise<void> {
  let name = 'export.csv';
  let source: string | null = null;
  // Read it as text, because only texts are saved with the byte order mark that spreadsheets need.
  const list = await customFetch<string | null>(path, {
    responseType: 'text',
    onHeaders: (headers) => {
      name = /filename="([^"]+)"/.exec(headers.get('content-disposition') ?? '')?.[1] ?? name;
      source = headers.get('x-orvek-data-source');
    },
  });
  await saveFile(name, list ?? '');
  if (isPartial(source)) {
    throw new Error("The server can't be reached. The file is saved, but older records may be missing in it.");
  }
}
