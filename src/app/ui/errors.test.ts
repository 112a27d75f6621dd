/*
 * Checks which text people get for a failed load and for a refused action, depending on the
 * status, the server's own message and the kind of error thrown.
 */
import { expect, test } from 'vitest';
import { apiErrorMessage, refusalMessage } from './errors.ts';

const answer = (status: number, data?: unknown) => Object.assign(new Error(`HTTP ${status}`), { status, data });

test('the message for data that could not be loaded names the cause', () => {
  expect(apiErrorMessage(answer(401))).toContain('session may have expired');
  expect(apiErrorMessage(answer(503))).toContain('server had a problem');
  expect(apiErrorMessage(answer(404))).toBe('HTTP 404');
  // The empty message and the failed fetch both count as having no text, so the general advice
  // appears instead.
  for (const unknown of ['thrown text', undefined, new Error(''), new TypeError('Failed to fetch')]) {
    expect(apiErrorMessage(unknown)).toContain('check your connection');
  }
});

test('a refused action shows the message of the server', () => {
  expect(refusalMessage(answer(409, { error: 'Already closed.' }))).toBe('Already closed.');
  // Spreading copies `status` and `data` but not the error's `message`, so the result can only
  // come from the server's text.
  const gone = (method: string, error: string) => refusalMessage({ ...answer(404, { error }), method });
  expect(gone('PUT', 'Customer not found')).toContain('Customer has already been deleted');
  expect(gone('PUT', 'Not found')).toContain('This has already been deleted');
  expect(gone('GET', 'Customer not found')).toBe('Customer not found');
  // A body that is plain text has no `error` member, so the message of the error itself is used.
  expect(refusalMessage(answer(500, '<html>'))).toBe('HTTP 500');
  expect(refusalMessage(new TypeError('Load failed'))).toContain('server does not answer');
  expect(refusalMessage(null, 'Could not save.')).toBe('Could not save.');
});
