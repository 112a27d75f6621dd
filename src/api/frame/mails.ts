import { loginName } from './fields.ts';
import type { Host } from './host.ts';
import { describeError, refuse } from './response.ts';
import type { Work } from './work.ts';

/** Sends a mail after the commit. The request does not wait for the mail server. */
export function postMail({ host, afterCommit }: Work, mail: Parameters<Host['sendEmail']>[0]): void {
  afterCommit(() => {
    host.sendEmail(mail).catch((error) => {
      console.error('[mail] could not be sent:', describeError(error));
    });
  });
}

/** Reads a single email address, or refuses the request. */
export function emailFrom(value: unknown): string {
  const email = typeof value === 'string' ? loginName(value) : '';
  // Characters that separate addresses would send the mail to somebody else as well.
  return /^[^\s@,;:<>()"]+@[^\s@,;:<>()"]+$/.test(email) ? email : refuse(400, 'Enter a valid email address.');
}
