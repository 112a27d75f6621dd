import { hash, randomBytes, randomInt } from 'node:crypto';
import { and, eq, gt, isNull } from 'drizzle-orm';
import { withoutTransaction } from '../api/frame/dispatcher.ts';
import { limitMails } from '../api/frame/guards.ts';
import { postMail } from '../api/frame/mails.ts';
import { forgetFailures, hashPassword } from '../api/frame/passwords.ts';
import { refuse } from '../api/frame/response.ts';
import { Router, type RouterShim } from '../api/frame/router.ts';
import type { Work } from '../api/frame/work.ts';
import { orvekAccountsTable as t } from '../database/schema/index.ts';
import { type Account, boundAccount, findAccount } from './accountRecords.ts';
import type { Sessions } from './sessions.ts';

const HOUR = 3_600_000;
const WRONG_CODES_ALLOWED = 5;
const LINK_IS_VOID = 'This reset link is no longer valid. Use the newest email, or ask for a new link.';
const CODE_IS_VOID = 'This code is no longer valid. Ask for a new one.';

/** Routes by which an owner uses a mailed secret: a link to set a new password, and a code to verify the address. */
export function mailedSecrets(sessions: Sessions, publicUrl: string): RouterShim {
  const routes = Router();
  /** Counts wrong codes, by the hash of the mailed code. */
  const wrongCodes = new Map<string, number>();

  routes.post('/forgot-password', limitMails, async (req, res) => {
    const { email } = req.body;
    if (!email) return res.status(400).json({ error: 'Email is required.' });
    const account = await findAccount(req, email);
    if (account) await sendResetLink(req, account, publicUrl);
    // The response says whether this server sends mails, so that nobody waits for one from a server that sends none.
    res.json<unknown>({ ok: true, isMailed: req.host.isEmailConfigured() });
  });

  routes.post(
    '/reset-password',
    withoutTransaction(async (req, res) => {
      const newPassword = passwordFrom(req.body.newPassword);
      const isOpen = and(
        eq(t.passwordResetToken, hash('sha256', String(req.body.token))),
        gt(t.passwordResetExpiresAt, new Date()),
        isNull(t.deletedAt),
      );
      const { id } = (await req.db.select({ id: t.id }).from(t).where(isOpen).get()) ?? refuse(401, LINK_IS_VOID);
      const passwordHash = await hashPassword(req, id, newPassword);
      const changed = await req.transaction((work) =>
        work.silent
          .update(t)
          .set({ passwordHash, passwordSet: true, passwordResetToken: null, passwordResetExpiresAt: null })
          .where(isOpen)
          .returning({ id: t.id, email: t.email }),
      );
      const [account = refuse(401, LINK_IS_VOID)] = changed;
      forgetFailures(req, account);
      // Unbinds all other browsers, because somebody may have learned the old password. Phones keep their token,
      // because their unsent sales must still arrive.
      await sessions.unbindOthers(account.id, req.session);
      res.json({ ok: true });
    }),
  );

  routes.post(
    '/verify-email',
    withoutTransaction(async (req, res) => {
      const account = await boundAccount(req);
      if (account.emailVerified) return res.json({ ok: true });
      const { id, emailVerificationCodeHash: expected, emailVerificationCodeExpiresAt: expires } = account;
      if (!expected || !expires || expires < new Date()) refuse(400, CODE_IS_VOID);
      const before = wrongCodes.get(expected) ?? 0;
      if (before >= WRONG_CODES_ALLOWED) refuse(400, CODE_IS_VOID);

      const isRight = codeHash(id, String(req.body.code).trim()) === expected;
      const wrong = isRight ? 0 : before + 1;
      wrongCodes.set(expected, wrong);
      if (isRight || wrong === WRONG_CODES_ALLOWED) {
        await req.transaction((work) =>
          work.silent
            .update(t)
            .set({ emailVerified: isRight, emailVerificationCodeHash: null, emailVerificationCodeExpiresAt: null })
            .where(eq(t.id, id)),
        );
      }
      if (!isRight) refuse(400, "That code didn't work. Please try again.");
      res.json({ ok: true });
    }),
  );

  routes.post('/resend-verification', limitMails, async (req, res) => {
    const account = await boundAccount(req);
    if (!account.emailVerified && !(await sendVerificationCode(req, account))) {
      refuse(429, 'Too many requests. Wait a few minutes.');
    }
    res.json({ ok: true });
  });

  return routes;
}

export function passwordFrom(value: unknown): string {
  if (typeof value !== 'string' || value.length < 6) refuse(400, 'Password must be at least 6 characters.');
  return value;
}

async function sendResetLink(work: Work, account: Account, publicUrl: string): Promise<void> {
  if (!countMail(work, account)) return;
  const token = randomBytes(32).toString('base64url');
  await work.silent
    .update(t)
    .set({ passwordResetToken: hash('sha256', token), passwordResetExpiresAt: new Date(Date.now() + HOUR) })
    .where(eq(t.id, account.id));
  post(work, account, 'Reset your Orvek password', [
    'Open this link to set a new password for your Orvek account:',
    `${publicUrl}/reset-password?token=${token}`,
    'It works once and expires in 1 hour. If you did not ask for it, ignore this email. Your password stays the same.',
  ]);
}

/**
 * Mails a new verification code. Returns false, without making a code, if too many mails went to this address already.
 */
export async function sendVerificationCode(work: Work, account: Account): Promise<boolean> {
  if (!countMail(work, account)) return false;
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  await work.silent
    .update(t)
    .set({
      emailVerificationCodeHash: codeHash(account.id, code),
      emailVerificationCodeExpiresAt: new Date(Date.now() + 24 * HOUR),
    })
    .where(eq(t.id, account.id));
  post(work, account, 'Verify your email for Orvek', [
    `Your code is ${code}`,
    'Enter it in Orvek within 24 hours to confirm your email address.',
  ]);
  return true;
}

const codeHash = (accountId: number, code: string): string => hash('sha256', `${accountId} ${code}`);

/** Counts a mail to the owner. Returns false if there were too many lately, because anybody can request them. */
function countMail({ host }: Work, { email }: Account): boolean {
  const key = [`mail ${email}`] as const;
  if (host.failures.isExceeded(key)) return false;
  host.failures.count(key);
  return true;
}

function post(work: Work, { email, fullName }: Account, subject: string, paragraphs: string[]): void {
  postMail(work, { to: email, subject, text: [`Hello ${greeted(fullName)},`, ...paragraphs].join('\n\n') });
}

/**
 * Makes a name one short line without links. Anybody can register somebody else's address, and could use the name to
 * send them a text.
 */
const greeted = (name: string): string =>
  [...name.replace(/[\s\p{Cc}]+/gu, ' ').replace(/\.(?=\S)/g, '. ')].slice(0, 40).join('').trim();
