import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Settings } from './settings.ts';

export interface Mail {
  to: string;
  subject: string;
  text: string;
  /** A picture of the screen, as a data URL. */
  picture?: string;
}

export interface Mailer {
  /** Whether mails are really sent. If not, each one is written to a file on this machine. */
  readonly isPosted: boolean;
  /** What happens to mails, as the end of the sentence "Emails are …". */
  readonly emailsAre: string;
  send(mail: Mail): Promise<void>;
}

export function openMailer({ smtpUrl, mailFrom, dataDir }: Settings): Mailer {
  if (!smtpUrl) {
    const folder = join(dataDir, 'mail');
    return {
      isPosted: false,
      emailsAre: `saved in the folder ${folder}`,
      send: async (mail) => keepAsFile(folder, mail),
    };
  }
  const transport = import('nodemailer').then(({ createTransport }) => createTransport(smtpUrl, { from: mailFrom }));
  return {
    isPosted: true,
    emailsAre: `sent by the mail server ${new URL(smtpUrl).host}`,
    async send({ picture, ...mail }) {
      const type = /^data:image\/(\w+);/.exec(picture ?? '')?.[1];
      const attachments = type ? [{ filename: `screen.${type}`, path: picture }] : [];
      await (await transport).sendMail({ ...mail, attachments });
    },
  };
}

/** Writes a mail to a file. Only the server's own user may read it, because the text may give access to an account. */
function keepAsFile(folder: string, { to, subject, text }: Mail): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const now = new Date();
  const name = `${now.toISOString().replace(/\D/g, '-')}${randomBytes(3).toString('hex')}.txt`;
  writeFileSync(join(folder, name), `To: ${to}\nDate: ${now.toString()}\nSubject: ${subject}\n\n${text}\n`, {
    mode: 0o600,
  });
}
