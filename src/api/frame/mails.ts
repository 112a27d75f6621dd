import type { Host } from './host.ts';
import { describeError } from './response.ts';
import type { Work } from './work.ts';

/** Sends a mail once all is stored. Nobody waits for the mail server. */
export function postMail({ host, afterCommit }: Work, mail: Parameters<Host['sendEmail']>[0]): void {
  afterCommit(() => {
    host.sendEmail(mail).catch((error) => {
      console.error('[mail] could not be sent:', describeError(error));
    });
  });
}
