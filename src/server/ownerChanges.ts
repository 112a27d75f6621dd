import { eq } from 'drizzle-orm';
import { withoutTransaction } from '../api/frame/dispatcher.ts';
import { limitMails, requireRight, requireTenant } from '../api/frame/guards.ts';
import { emailFrom } from '../api/frame/mails.ts';
import { forgetFailures, hashPassword } from '../api/frame/passwords.ts';
import type { RouteRequest } from '../api/frame/request.ts';
import { refuse } from '../api/frame/response.ts';
import { Router, type RouterShim } from '../api/frame/router.ts';
import { orvekAccountsTable as t } from '../database/schema/index.ts';
import { passwordFrom, sendVerificationCode } from './accountMails.ts';
import { type Account, boundAccount, isEmailTaken, verifyOwner } from './accountRecords.ts';
import { closeAccount, removeClosedAccounts } from './accountRemoval.ts';
import type { Sessions } from './sessions.ts';

/**
 * Routes that change or delete the account. After a new password every other browser has to sign in to the account
 * again. Phones keep their token, because their unsent sales must still arrive.
 */
export function ownerChanges(sessions: Sessions): RouterShim {
  const account = Router();

  account.put(
    '/email',
    limitMails,
    withoutTransaction(async (req, res) => {
      const email = emailFrom(req.body.newEmail);
      const owned = await confirmedAccount(req);
      if (email !== owned.email) {
        await req.transaction(async (work) => {
          if (await isEmailTaken(work, email)) refuse(409, 'There is already an account with this email.');
          const changes = { email, emailVerified: false, ...NO_RESET_LINK };
          await work.silent.update(t).set(changes).where(eq(t.id, owned.id));
          await sendVerificationCode(work, { ...owned, email });
        });
      }
      res.json<unknown>({ ok: true, email });
    }),
  );

  const setPassword = async (req: RouteRequest, { id, email }: Account, password: string) => {
    const passwordHash = await hashPassword(req, id, password);
    const changes = { passwordHash, passwordSet: true, ...NO_RESET_LINK };
    await req.transaction((work) => work.silent.update(t).set(changes).where(eq(t.id, id)));
    forgetFailures(req, { email });
    await sessions.unbindOthers(id, req.session);
  };

  account.put(
    '/password',
    withoutTransaction(async (req, res) => {
      const password = passwordFrom(req.body.newPassword);
      await setPassword(req, await confirmedAccount(req), password);
      res.json({ ok: true });
    }),
  );

  // This needs no current password, because the account has none yet.
  account.post(
    '/set-password',
    requireTenant,
    requireRight('runTheStore'),
    withoutTransaction(async (req, res) => {
      const password = passwordFrom(req.body.newPassword);
      const owned = await boundAccount(req);
      if (owned.passwordSet) refuse(409, 'This account has a password already. Change it with the current one.');
      await setPassword(req, owned, password);
      res.json({ ok: true });
    }),
  );

  account.delete(
    '/',
    withoutTransaction(async (req, res) => {
      const { id, email } = await confirmedAccount(req);
      if (req.body.confirmEmail !== email) refuse(400, 'This is not the email of this account.');
      await req.transaction((work) => closeAccount(work, id));
      await sessions.unbindOthers(id, req.session, 'accountDeleted');
      req.session.clear();
      void removeClosedAccounts(req);
      res.json({ ok: true });
    }),
  );

  return account;
}

/** Makes mailed reset links invalid. They would let in somebody who reads the old address, or undo the new password. */
const NO_RESET_LINK = { passwordResetToken: null, passwordResetExpiresAt: null };

/** Returns the account of this browser, after checking the password that the owner has typed again. */
async function confirmedAccount(req: RouteRequest): Promise<Account> {
  const { email } = await boundAccount(req);
  return verifyOwner(req, email, String(req.body.currentPassword ?? ''), 'The current password is wrong.');
}
