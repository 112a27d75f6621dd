/** Why a list or a page did not load, and what to do about it. */
export function apiErrorMessage(error: unknown): string {
  const status = memberOf(error, 'status');
  if (status === 401) return 'Your session may have expired. Try logging out and back in.';
  if (typeof status === 'number' && status >= 500) {
    return 'The server had a problem loading this. Try again in a moment.';
  }
  return (error instanceof Error && error.message) || "Couldn't load this — check your connection and try again.";
}

/** Why an act was refused: the server's own words, else the error's. */
export function refusalMessage(error: unknown, otherwise = 'That did not work. Try again in a moment.'): string {
  const told = memberOf(memberOf(error, 'data'), 'error');
  if (typeof told === 'string' && told) return told;
  return (error instanceof Error && error.message) || otherwise;
}

function memberOf(value: unknown, name: string): unknown {
  return value instanceof Object ? Reflect.get(value, name) : undefined;
}
