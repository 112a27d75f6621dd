import { saveFile } from '../ui/index.ts';
import { customFetch } from './api.ts';

/**
 * Saves what a route answers as a file, under the name that it comes with: `download('/api/books/export.csv?from=…')`.
 * A plain link would pass by the phone's engine. A refusal is thrown.
 */
export async function download(path: string, name = 'export'): Promise<void> {
  let given: string | undefined;
  const file = await customFetch<Blob>(path, {
    responseType: 'blob',
    onHeaders: (headers) => {
      given = /filename="([^"]+)"/.exec(headers.get('content-disposition') ?? '')?.[1];
    },
  });
  await saveFile(given ?? name, file);
}
