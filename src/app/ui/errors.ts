/** The reason why a list or a page could not be loaded, and what to do about it. */
export function apiErrorMessage(error: unknown): string {
  const status = memberOf(error, 'status');
  if (status === 401) return 'Your session may have expired. Try logging out and back in.';
  if (typeof status === 'number' && status >= 500) {
    return 'The server had a problem loading this. Try again in a moment.';
  }
  return messageOf(error) || "Couldn't load this — check your connection and try again.";
}

/** The reason why an action was refused: the message of the server if there is one, otherwise that of the error. */
export function refusalMessage(error: unknown, otherwise = 'That did not work. Try again in a moment.'): string {
  const told = memberOf(memberOf(error, 'data'), 'error');
  if (typeof told === 'string' && told) return deletedMeanwhile(error, told) ?? told;
  return isUnreachable(error) ? NO_ANSWER : messageOf(error) || otherwise;
}

/**
 * The message for an action on a record that somebody has deleted. Undefined for other errors, and for a GET, which may
 * look for something that never existed.
 */
function deletedMeanwhile(error: unknown, told: string): string | undefined {
  if (memberOf(error, 'status') !== 404 || memberOf(error, 'method') === 'GET') return;
  const what = /^(.*?) ?not found\.?$/i.exec(told)?.[1];
  if (what === undefined) return;
  return `${what || 'This'} has already been deleted.`;
}

const NO_ANSWER = 'The server does not answer. Check the connection and try again.';

/** Whether the server could not be reached. Browsers have different messages for that. */
function isUnreachable(error: unknown): boolean {
  return error instanceof TypeError && /fetch|load failed|networkerror/i.test(error.message);
}

function messageOf(error: unknown): string {
  return error instanceof Error && !isUnreachable(error) ? error.message : '';
}

function memberOf(value: unknown, name: string): unknown {
  return value instanceof Object ? Reflect.get(value, name) : undefined;
}
