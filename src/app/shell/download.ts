import { isPartial } from '../../domain/deviceSync.ts';
import { saveFile } from '../ui/index.ts';
import { customFetch } from './api.ts';

/**
 * Saves the list that a route answers, under the name that it comes with: `download('/api/books/export.csv?from=…')`.
 * A plain link would pass by the phone's engine. A refusal is thrown, and so is what may be missing in the saved file.
 */
export async function download(path: string): Promise<void> {
  let name = 'export.csv';
  let source: string | null = null;
  // As text: only a text is saved with the mark by which spreadsheets know its letters.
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
