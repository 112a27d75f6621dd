/*
 * Answers the requests for the books, as JSON for the screens and as CSV for download. Each route
 * checks the right to see the books and then goes through `readBook`, which takes the data from
 * `readHistory` or, if that has none, computes it here from the same range. The CSV routes turn
 * the result into text and pass it to `sendBook`, which adds the branch to the file name.
 */
import type { DataSource } from '../../domain/deviceSync.ts';
import {
  type BooksReport,
  incomeStatementCsv,
  type PurchaseBook,
  purchaseBookCsv,
  type SalesBook,
  salesBookCsv,
} from '../../domain/reports/books.ts';
import { branchInFileName, requestedBranchScope } from '../frame/branchScope.ts';
import { sendCsv } from '../frame/csvFile.ts';
import { requireRight } from '../frame/guards.ts';
import { type HistoryRead, readHistory } from '../frame/history.ts';
import { queryDay } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import type { RouteResponse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { computeBooksReport, computeIncomeStatement } from './booksReport.ts';
import { computePurchaseBook, computeSalesBook } from './salesAndPurchaseBooks.ts';
import { type ReportRange, reportRange } from './soldOrders.ts';

/** Routes for the books: income statement, balance, sales and purchases. */
export const books = Router();

const forOwners = requireRight('seeBooks');

books.get('/report', forOwners, longRead, async (req, res) => {
  const read = (range: ReportRange) => computeBooksReport(req, range, queryDay(req, 'asOf'));
  res.json<BooksReport>(await readBook<BooksReport>(req, res, '/api/sync/books', read));
});

books.get('/export.csv', forOwners, longRead, async (req, res) => {
  // The export needs the income statement only, so computing it here skips the balance and the six
  // months of the trend.
  const { incomeStatement } = await readBook<Pick<BooksReport, 'incomeStatement' | 'dataSource'>>(
    req,
    res,
    '/api/sync/books',
    async (range) => ({ incomeStatement: await computeIncomeStatement(req, range) }),
  );
  await sendBook(req, res, 'books', incomeStatementCsv(incomeStatement, periodText(req)));
});

books.get('/sales', forOwners, longRead, async (req, res) => {
  res.json<SalesBook>(await readSalesBook(req, res));
});

books.get('/sales/export.csv', forOwners, longRead, async (req, res) => {
  // The book is read before `sendBook` starts, so an error while reading comes before any part of
  // the file is sent.
  await sendBook(req, res, 'sales-book', salesBookCsv(await readSalesBook(req, res), periodText(req)));
});

books.get('/purchases', forOwners, longRead, async (req, res) => {
  res.json<PurchaseBook>(await readPurchaseBook(req, res));
});

books.get('/purchases/export.csv', forOwners, longRead, async (req, res) => {
  await sendBook(req, res, 'purchase-book', purchaseBookCsv(await readPurchaseBook(req, res), periodText(req)));
});

async function sendBook(req: RouteRequest, res: RouteResponse, name: string, text: string): Promise<void> {
  sendCsv(req, res, name, text, await branchInFileName(req, await requestedBranchScope(req)));
}

const readSalesBook = (req: RouteRequest, res: RouteResponse) =>
  readBook<SalesBook>(req, res, '/api/sync/books/sales', (range) => computeSalesBook(req, range));

const readPurchaseBook = (req: RouteRequest, res: RouteResponse) =>
  readBook<PurchaseBook>(req, res, '/api/sync/books/purchases', (range) => computePurchaseBook(req, range));

/** Reads a book. A phone always asks the store server, because it may lack a part of what a book needs. */
async function readBook<Book extends { dataSource: DataSource }>(
  req: RouteRequest,
  res: RouteResponse,
  path: HistoryRead['path'],
  compute: (range: ReportRange) => Promise<Omit<Book, 'dataSource'>>,
): Promise<Book> {
  // The range comes first, because it holds the time zone and the branches that both ways of
  // reading need.
  const range = await reportRange(req);
  const { from, to, tz, scope } = range;
  const query = { from, to, asOf: queryDay(req, 'asOf') };
  // `data` is undefined if the book has to be computed here.
  const { dataSource, data } = await readHistory(req, res, { path, query, tz, scope });
  // `dataSource` is written last, so it replaces one that came with the data.
  return { ...((data as Book | undefined) ?? (await compute(range))), dataSource } as Book;
}

/**
 * Text for the heading of a CSV file. A missing bound is put in words: only `from=2026-11-10`
 * gives `2026-11-10 to now`.
 */
const periodText = (req: RouteRequest) => `${queryText(req, 'from') ?? 'all'} to ${queryText(req, 'to') ?? 'now'}`;
