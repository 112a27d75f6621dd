/** Why a list or a page did not load, and what to do about it. */
export function apiErrorMessage(error: unknown): string {
  const status = memberOf(error, 'status');
  if (status === 401) return 'Your session may have expired. Try logging out and back in.';
  if (typeof status === 'number' && status >= 500) {
    return 'The server had a problem loading this. Try again in a moment.';
  }
  return messageOf(error) || "Couldn't load this — check your connection and try again.";
}

/** Why an act was refused: the server's own words, else the error's. */
export function refusalMessage(error: unknown, otherwise = 'That did not work. Try again in a moment.'): string {
  const told = memberOf(memberOf(error, 'data'), 'error');
  if (typeof told === 'string' && told) return told;
  return isUnreachable(error) ? NO_ANSWER : messageOf(error) || otherwise;
}

const NO_ANSWER = 'The server does not answer. Check the connection and try again.';

/** Without a connection each browser says so in words of its own, none of them for people. */
function isUnreachable(error: unknown): boolean {
  return error instanceof TypeError && /fetch|load failed|networkerror/i.test(error.message);
}

function messageOf(error: unknown): string {
  return error instanceof Error && !isUnreachable(error) ? error.message : '';
}

function memberOf(value: unknown, name: string): unknown {
  return value instanceof Object ? Reflect.get(value, name) : undefined;
}
