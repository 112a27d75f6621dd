import { may } from '../../domain/people.ts';
import { type VerifiedStaff, verifyStaffCredentials } from './passwords.ts';
import type { RouteRequest } from './request.ts';
import { RequestError, refuse } from './response.ts';

export interface SupervisorApprovalInput {
  tenantId: number;
  supervisorUsername: unknown;
  supervisorPassword: unknown;
  /**
   * The person for whom the action is done, such as the cashier of a register. Managers can't approve it for
   * themselves.
   */
  actingUserId?: number | null;
}

export type SupervisorApprovalResult =
  { ok: true; supervisor: VerifiedStaff } | { ok: false; status: 400 | 401 | 403 | 429; error: string };

export async function verifySupervisorApproval(
  req: RouteRequest,
  { tenantId, supervisorUsername, supervisorPassword, actingUserId }: SupervisorApprovalInput,
): Promise<SupervisorApprovalResult> {
  const username = typeof supervisorUsername === 'string' ? supervisorUsername.trim() : '';
  const password = typeof supervisorPassword === 'string' ? supervisorPassword : '';
  if (!username || !password) return { ok: false, status: 400, error: 'Supervisor credentials are required.' };

  let supervisor: VerifiedStaff | undefined;
  try {
    supervisor = await verifyStaffCredentials(req, { tenantId, username, password });
  } catch (error) {
    // Too many wrong tries: return it as a result, so that `requireSupervisor` adds its `hints`.
    if (error instanceof RequestError && error.status === 429) return { ok: false, status: 429, error: error.message };
    throw error;
  }
  if (!supervisor) return { ok: false, status: 401, error: 'Invalid supervisor username or password.' };
  if (!may(supervisor.role, 'supervise')) {
    return { ok: false, status: 403, error: 'Supervisor must be an admin or manager.' };
  }
  if (actingUserId && actingUserId === supervisor.id && !may(supervisor.role, 'signAlone')) {
    return {
      ok: false,
      status: 403,
      error: 'Supervisor must be a different user than whoever is performing this action.',
    };
  }
  return { ok: true, supervisor };
}

/**
 * Returns the supervisor whose credentials came with the request. If they are not valid, the request is refused, and
 * `hints` are added to the answer.
 */
export async function requireSupervisor(
  req: RouteRequest,
  actingUserId = req.session.userId,
  hints?: object,
): Promise<VerifiedStaff> {
  const { supervisorUsername, supervisorPassword } = req.body;
  const approval = await verifySupervisorApproval(req, {
    tenantId: req.orvekAccountId,
    supervisorUsername,
    supervisorPassword,
    actingUserId,
  });
  return approval.ok ? approval.supervisor : refuse(approval.status, approval.error, hints);
}
