import { rowFinder } from '../../database/rowFinder.ts';
import { usersTable } from '../../database/schema/index.ts';
import { may, RIGHTS, type Right } from '../../domain/people.ts';
import { findUsersOpenFund } from './openFunds.ts';
import type { RouteRequest } from './request.ts';
import type { Handler } from './router.ts';
import { getSession } from './session.ts';

/**
 * Lets only signed-in staff pass. It reads the role and the active flag from the staff row each time, so a dismissed or
 * demoted person loses their rights with the next request. A phone learns of it with its next pull.
 */
export const requireTenant: Handler = async (req, res, next) => {
  const { userId, orvekAccountId } = req.session;
  if (!userId) return res.status(401).json({ error: 'Not authenticated' });
  if (!orvekAccountId) {
    return res.status(401).json({ error: 'Session missing tenant context — please log out and back in' });
  }
  if (!(await refreshStaff(req))) {
    req.session.dismiss(userId);
    return res.status(401).json({ error: 'Not authenticated' });
  }
  req.orvekAccountId = orvekAccountId;
  return next();
};

const findStaffById = rowFinder(
  { role: usersTable.role, active: usersTable.active },
  usersTable.id,
  usersTable.orvekAccountId,
);

async function refreshStaff({ sql, session }: RouteRequest): Promise<boolean> {
  const staff = await findStaffById(sql, session.userId, session.orvekAccountId);
  if (!staff?.active) return false;
  session.userRole = staff.role;
  return true;
}

export function requireRight(right: Right): Handler {
  const roles = RIGHTS[right].join(', ');
  const guard: Handler = (req, res, next) =>
    may(req.session.userRole, right)
      ? next()
      : res.status(403).json({ error: `This action requires one of: ${roles}.` });
  // A test compares this name with the route index (`src/server/routes.txt`).
  return Object.defineProperty(guard, 'name', { value: `role: ${roles}` });
}

export function requireAuthenticated(): Handler {
  return function requireAuthenticated(req, res, next) {
    const { userId, orvekAccountId } = getSession(req);
    if (!userId || !orvekAccountId) return res.status(401).json({ error: 'Not authenticated' });
    return next();
  };
}

/** Requires that the caller has an open register, on this device if the request names one. Sets `req.openFund`. */
export function requireOwnFund(): Handler {
  return async function requireOwnFund(req, res, next) {
    const { userId, orvekAccountId } = getSession(req);
    if (!userId || !orvekAccountId) return res.status(401).json({ error: 'Not authenticated' });
    const deviceId = deviceIdOf(req);
    const fund = await findUsersOpenFund(req, { tenantId: orvekAccountId, userId, deviceId });
    if (!fund) {
      const where = deviceId ? ' on this device' : '';
      return res.status(403).json({ error: `No open register${where}. Open the register first.` });
    }
    req.openFund = { id: fund.id, branchId: fund.branchId };
    return next();
  };
}

/** Requires that the caller has an open register, unless the store fund pays. */
export function requireOwnFundUnlessStoreFund(): Handler {
  const ownFund = requireOwnFund();
  return function requireOwnFundUnlessStoreFund(req, res, next) {
    return req.body.method === 'fund' ? next() : ownFund(req, res, next);
  };
}

/** The device that a request names, if any. */
export function deviceIdOf(req: RouteRequest): string | undefined {
  return req.header('x-orvek-device-id')?.trim() || undefined;
}

/**
 * Limits how many requests of one kind a network address may send. Use this for routes that need no sign-in and cost
 * the server work each time.
 */
export function limitRequestsPerAddress(deed: string): Handler {
  return (req, res, next) => {
    const { failures } = req.host;
    const key = [deed, req.address] as const;
    if (failures.isExceeded(key)) return res.status(429).json({ error: 'Too many requests. Wait a few minutes.' });
    failures.count(key);
    return next();
  };
}

/** Limits how many mails a network address may request, because people can type the email address of a stranger. */
export const limitMails = limitRequestsPerAddress('mail');
