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

/** The phone's engine tells no name. There it is "books-export-2026-12-01-to-2026-12-31.csv". */
function nameOf(path: string): string {
  const [place = '', asked] = path.replace('/api/', '').split('?');
  const query = new URLSearchParams(asked);
  const time = ['year', 'from', 'to'].flatMap((name) => query.get(name) || []).join('-to-');
  return place.replaceAll('/', '-').replace('.csv', `${time && `-${time}`}.csv`);
}
