import { queryText, type RouteRequest } from './request.ts';
import type { RouteResponse } from './response.ts';

/**
 * Sends a CSV file. Its name has the requested days, and the branch or person if the file is about a single one:
 * "books-2026-12-01-to-now-Annex.csv".
 */
export function sendCsv(req: RouteRequest, res: RouteResponse, name: string, text: string, ...about: string[]): void {
  const [from, to] = ['from', 'to'].map((key) => inFileName(queryText(req, key)));
  const parts = [name, from || 'all', 'to', to || 'now', ...about];
  sendCsvNamed(res, parts.filter(Boolean).join('-'), text);
}

export function sendCsvNamed(res: RouteResponse, name: string, text: string): void {
  res.setHeader('content-type', 'text/csv; charset=utf-8');
  res.setHeader('content-disposition', `attachment; filename="${name}.csv"`);
  res.send(text);
}

const inFileName = (text = '') => text.replace(/[^a-z\d_-]+/gi, '_');
