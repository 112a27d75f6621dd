import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import bcrypt from 'bcryptjs';
import { and, eq } from 'drizzle-orm';
import { positionsTable, usersTable } from '../../database/schema/index.ts';
import type { Role } from '../../domain/people.ts';
import { storedName } from './fields.ts';
import type { RouteRequest } from './request.ts';
import { refuse } from './response.ts';
import type { Work } from './work.ts';

const BCRYPT_COST = 10;
const BCRYPT_FORM = /^\$2[aby]?\$/;

export function hashPassword(password: string): string {
  return bcrypt.hashSync(password, BCRYPT_COST);
}

/** Counts nothing: whoever asks for a person's password uses `isPasswordOf`. */
export function verifyPassword(password: string, hash: string | null | undefined, legacyKey: string): boolean {
  if (!hash) return false;
  return needsRehash(hash) ? legacyHash(password, legacyKey) === hash : bcrypt.compareSync(password, hash);
}

/** Whether a hash is of the older form, which is replaced at the next sign-in. */
export function needsRehash(hash: string): boolean {
  return !BCRYPT_FORM.test(hash);
}

function legacyHash(password: string, key: string): string {
  return bytesToHex(hmac(sha256, utf8ToBytes(key), utf8ToBytes(password)));
}

/** Whom a password stands for: an owner or a member of staff as stored, or a name that nobody has. */
type Signer = { passwordHash?: string } & (
  | { email: unknown }
  | { username: unknown; orvekAccountId: number | null; active?: boolean }
);

/**
 * Whether somebody's own password was typed. Every place that asks for one asks here: the tries count under the person,
 * however they were named, and whoever keeps trying wrong ones has to wait.
 */
export function isPasswordOf({ host, address, session }: RouteRequest, signer: Signer, password: unknown): boolean {
  const { failures, legacyPasswordKey } = host;
  // Else 100,000 names that nobody has would make it forget the others.
  if (!signer.passwordHash) return false;
  // All tills of a shop may share one address, and nobody shall keep a colleague out of the others. The device is that
  // which the owner has signed in, whatever a request says of itself.
  const triedFrom = 'email' in signer ? address : (session.deviceId ?? address);
  const key = [triesFor(signer), triedFrom] as const;
  if (failures.isExceeded(key)) refuse(429, 'Too many failed attempts. Wait a few minutes and try again.');
  const worksHere = !('active' in signer) || signer.active;
  if (worksHere && verifyPassword(String(password), signer.passwordHash, legacyPasswordKey)) return true;
  failures.count(key);
  return false;
}

/** After a new password: it works at once, however often the old one was guessed. */
export function forgetFailures({ host }: Work, signer: Signer): void {
  host.failures.forget(triesFor(signer));
}

/** A username is another person's in each business, an email is not. */
function triesFor(signer: Signer): string {
  const [business, name] = 'email' in signer ? ['', signer.email] : [signer.orvekAccountId, signer.username];
  return `${business} ${storedName(name)}`;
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
    .where(and(eq(usersTable.orvekAccountId, tenantId), eq(usersTable.username, storedName(username))))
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

/** The same person as they are stored. */
export async function findVerifiedStaff(req: RouteRequest, { tenantId, username, password }: StaffCredentials) {
  const user = await findStaff(req, tenantId, username);
  const isRight = isPasswordOf(req, user ?? { username, orvekAccountId: tenantId }, password);
  return isRight ? user : undefined;
}

/** Staff whose position may not sell do not see the till. */
export async function resolveCanSell(work: Work, positionId: number | null, tenantId: number): Promise<boolean> {
  if (!positionId) return true;
  const position = await work.db
    .select({ canSell: positionsTable.canSell })
    .from(positionsTable)
    .where(and(eq(positionsTable.id, positionId), eq(positionsTable.orvekAccountId, tenantId)))
    .get();
  return position?.canSell ?? true;
}
