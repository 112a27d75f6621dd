import { saveFile } from '../ui/index.ts';
import { customFetch } from './api.ts';

/**
 * Saves what a route answers as a file, under the name that it comes with: `download('/api/books/export.csv?from=…')`.
 * A plain link would pass by the phone's engine. A refusal is thrown.
 */
export async function download(path: string): Promise<void> {
  let given: string | undefined;
  const file = await customFetch<Blob>(path, {
    responseType: 'blob',
    onHeaders: (headers) => {
      given = /filename="([^"]+)"/.exec(headers.get('content-disposition') ?? '')?.[1];
    },
  });
  await saveFile(given ?? nameOf(path), file);
}

/** The phone's engine tells no name: "/api/books/export.csv?from=…" is "books-export.csv" there. */
const nameOf = (path: string) => path.replace(/\?.*/, '').replace('/api/', '').replaceAll('/', '-');
