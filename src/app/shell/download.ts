import { saveFile } from '../ui/index.ts';
import { customFetch } from './api.ts';

/**
 * Saves the list that a route answers, under the name that it comes with: `download('/api/books/export.csv?from=…')`.
 * A plain link would pass by the phone's engine. A refusal is thrown.
 */
export async function download(path: string): Promise<void> {
  let name = 'export.csv';
  // As text: only a text is saved with the mark by which spreadsheets know its letters.
  const list = await customFetch<string | null>(path, {
    responseType: 'text',
    onHeaders: (headers) => {
      name = /filename="([^"]+)"/.exec(headers.get('content-disposition') ?? '')?.[1] ?? name;
    },
  });
  await saveFile(name, list ?? '');
}
