import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import bcrypt from 'bcryptjs';
import { and, eq } from 'drizzle-orm';
import { positionsTable, usersTable } from '../../database/schema/index.ts';
import type { Role } from '../../domain/people.ts';
import { loginName } from './fields.ts';
import type { Bcrypt, WithBcrypt } from './host.ts';
import type { RouteRequest } from './request.ts';
import { refuse } from './response.ts';
import type { Work } from './work.ts';

const BCRYPT_COST = 10;
const BCRYPT_FORM = /^\$2[aby]?\$/;
/**
 * A bcrypt hash with a cost above 12. None is checked, because that can take days and hold up other shops. Phones send
 * the hashes of staff as they are.
 */
const COSTLY_FORM = /^\$2[aby]?\$(1[3-9]|[23]\d)\$/;

const bcryptInPage: WithBcrypt = (_, task) => task(bcrypt);

/**
 * Hashes a password to store it. This takes a while, so don't call it within a transaction. `queue` is the id of the
 * business, or the network address of a new one. On the store server, passwords with the same `queue` wait for each
 * other.
 */
export function hashPassword({ host }: Pick<Work, 'host'>, queue: number | string, password: string): Promise<string> {
  const { withBcrypt = bcryptInPage } = host;
  return withBcrypt(String(queue), ({ hash }) => hash(password, BCRYPT_COST));
}

async function isSame({ compare }: Bcrypt, password: string, hash: string, legacyKey: string): Promise<boolean> {
  if (COSTLY_FORM.test(hash)) return false;
  return needsRehash(hash) ? legacyHash(password, legacyKey) === hash : compare(password, hash);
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
 * Whether to refuse a password, such as a wrong one or that of somebody who no longer works here. Use it wherever a
 * password is asked for, because the store server refuses further tries after too many failed ones. They are counted
 * for each username and device; for an owner, or without a device id, for each network address. `isCounted` means that
 * this try was counted already. It takes a while, so don't call it within a transaction.
 *
 * The question is negative, because a promise counts as true: a check without `await` then refuses everybody.
 */
export async function isWrongPassword(
  { host, address, session }: RouteRequest,
  signer: Signer,
  password: unknown,
  { isCounted = false } = {},
): Promise<boolean> {
  const { failures, legacyPasswordKey, withBcrypt = bcryptInPage } = host;
  const { passwordHash } = signer;
  // Unknown names are not counted, because thousands of them would push the real ones out of memory.
  if (!passwordHash) return true;
  // All tills of a shop may share one address, and wrong tries at one must not lock the person out of the others. The
  // device id comes from the session, because a request could lie.
  const triedFrom = 'email' in signer ? address : (session.deviceId ?? address);
  const key = [triesFor(signer), triedFrom] as const;
  // Anybody can try the password of an owner. The owner, at another address, doesn't wait for these tries.
  const queue = 'email' in signer ? `${signer.email} ${address}` : String(signer.orvekAccountId);
  // The tries that count together are in one queue, so each is counted before the next one is checked. Otherwise a
  // thousand guesses at once would pass the limit.
  return withBcrypt(queue, async (bcrypt) => {
    if (!isCounted && failures.isExceeded(key)) {
      refuse(429, 'Too many failed attempts. Wait a few minutes and try again.');
    }
    const worksHere = !('active' in signer) || signer.active;
    if (worksHere && (await isSame(bcrypt, String(password), passwordHash, legacyPasswordKey))) return false;
    if (!isCounted) failures.count(key);
    return true;
  });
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

/** Finds the active staff member with this username and password, with all stored fields. */
export async function findVerifiedStaff(req: RouteRequest, { tenantId, username, password }: StaffCredentials) {
  const user = await findStaff(req, tenantId, username);
  if (await isWrongPassword(req, user ?? { username, orvekAccountId: tenantId }, password)) return undefined;
  // The check may have to wait. If this person was dismissed or has got a new password in the meantime, the old one
  // must not let in.
  const now = await findStaff(req, tenantId, username);
  return now?.active && now.passwordHash === user?.passwordHash ? now : undefined;
}

/** Whether a position allows people to sell. Without a position, only their role decides (`maySell`). */
export async function resolveCanSell(work: Work, positionId: number | null, tenantId: number): Promise<boolean> {
  if (!positionId) return true;
  const position = await work.db
    .select({ canSell: positionsTable.canSell })
    .from(positionsTable)
    .where(and(eq(positionsTable.id, positionId), eq(positionsTable.orvekAccountId, tenantId)))
    .get();
  return position?.canSell ?? true;
}
