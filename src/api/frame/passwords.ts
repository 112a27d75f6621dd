import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import bcrypt from 'bcryptjs';
import { and, eq } from 'drizzle-orm';
import { positionsTable, usersTable } from '../../database/schema/index.ts';
import type { Role } from '../../domain/people.ts';
import { loginName } from './fields.ts';
import type { RouteRequest } from './request.ts';
import { refuse } from './response.ts';
import type { Work } from './work.ts';

const BCRYPT_COST = 10;
const BCRYPT_FORM = /^\$2[aby]?\$/;

export function hashPassword(password: string): string {
  return bcrypt.hashSync(password, BCRYPT_COST);
}

/** Compares a password with its hash. It does not limit tries: to check a person's password, use `isPasswordOf`. */
export function verifyPassword(password: string, hash: string | null | undefined, legacyKey: string): boolean {
  if (!hash) return false;
  return needsRehash(hash) ? legacyHash(password, legacyKey) === hash : bcrypt.compareSync(password, hash);
}

/** Whether a hash has the old form, which is replaced at the next sign-in. */
export function needsRehash(hash: string): boolean {
  return !BCRYPT_FORM.test(hash);
}

function legacyHash(password: string, key: string): string {
  return bytesToHex(hmac(sha256, utf8ToBytes(key), utf8ToBytes(password)));
}

/** The person whose password is checked: a stored owner or staff member, or a typed name that nobody has. */
type Signer = { passwordHash?: string } & (
  | { email: unknown }
  | { username: unknown; orvekAccountId: number | null; active?: boolean }
);

/**
 * Whether this is the person's password. Use it wherever a password is asked for: it counts failed tries per person,
 * however their name was typed, and refuses further ones after too many.
 */
export function isPasswordOf({ host, address, session }: RouteRequest, signer: Signer, password: unknown): boolean {
  const { failures, legacyPasswordKey } = host;
  // Unknown names are not counted, because thousands of them would push the real ones out of memory.
  if (!signer.passwordHash) return false;
  // Staff tries are counted per device, not per address: all tills of a shop may share one address, and wrong tries at
  // one till must not lock the person out of the others. The device id comes from the session, because a request could
  // lie.
  const triedFrom = 'email' in signer ? address : (session.deviceId ?? address);
  const key = [triesFor(signer), triedFrom] as const;
  if (failures.isExceeded(key)) refuse(429, 'Too many failed attempts. Wait a few minutes and try again.');
  const worksHere = !('active' in signer) || signer.active;
  if (worksHere && verifyPassword(String(password), signer.passwordHash, legacyPasswordKey)) return true;
  failures.count(key);
  return false;
}

/** Resets the failed tries of a person. Call this after a password change, so that the new one works at once. */
export function forgetFailures({ host }: Work, signer: Signer): void {
  host.failures.forget(triesFor(signer));
}

/** The key for counting tries. Usernames are unique only within a business, emails everywhere. */
function triesFor(signer: Signer): string {
  const [business, name] = 'email' in signer ? ['', signer.email] : [signer.orvekAccountId, signer.username];
  return `${business} ${loginName(name)}`;
}

export interface VerifiedStaff {
  id: number;
  username: string;
  fullName: string;
  role: Role;
}

export function findStaff(work: Work, tenantId: number, username: unknown) {
  return work.db
    .select()
    .from(usersTable)
    .where(and(eq(usersTable.orvekAccountId, tenantId), eq(usersTable.username, loginName(username))))
    .limit(1)
    .get();
}

interface StaffCredentials {
  tenantId: number;
  username: unknown;
  password: unknown;
}

export async function verifyStaffCredentials(
  req: RouteRequest,
  credentials: StaffCredentials,
): Promise<VerifiedStaff | undefined> {
  const user = await findVerifiedStaff(req, credentials);
  return user && { id: user.id, username: user.username, fullName: user.fullName, role: user.role };
}

/** Finds the staff member with this username and password, with all stored fields. */
export async function findVerifiedStaff(req: RouteRequest, { tenantId, username, password }: StaffCredentials) {
  const user = await findStaff(req, tenantId, username);
  const isRight = isPasswordOf(req, user ?? { username, orvekAccountId: tenantId }, password);
  return isRight ? user : undefined;
}

/** Whether a person with this position may use the till. People without a position may. */
export async function resolveCanSell(work: Work, positionId: number | null, tenantId: number): Promise<boolean> {
  if (!positionId) return true;
  const position = await work.db
    .select({ canSell: positionsTable.canSell })
    .from(positionsTable)
    .where(and(eq(positionsTable.id, positionId), eq(positionsTable.orvekAccountId, tenantId)))
    .get();
  return position?.canSell ?? true;
}
