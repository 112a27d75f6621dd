import { may } from '../../domain/people.ts';
import { type VerifiedStaff, verifyStaffCredentials } from './passwords.ts';
import type { RouteRequest } from './request.ts';
import { RequestError, refuse } from './response.ts';

export interface SupervisorApprovalInput {
  tenantId: number;
  supervisorUsername: unknown;
  supervisorPassword: unknown;
  /** Whoever the action is done for: managers don't approve their own. */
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
    // After too many wrong tries. As a result it reaches the screen like every other refusal.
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

/** Whoever approves what is asked, by the credentials that came with it. `hints` go with a refusal. */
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
