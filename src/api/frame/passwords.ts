import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import bcrypt from 'bcryptjs';
import { and, eq } from 'drizzle-orm';
import { positionsTable, usersTable } from '../../database/schema/index.ts';
import type { Role } from '../../domain/people.ts';
import type { Work } from './work.ts';

const BCRYPT_COST = 10;
const BCRYPT_FORM = /^\$2[aby]?\$/;

export function hashPassword(password: string): string {
  return bcrypt.hashSync(password, BCRYPT_COST);
}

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
    .where(and(eq(usersTable.orvekAccountId, tenantId), eq(usersTable.username, String(username).toLowerCase().trim())))
    .limit(1)
    .get();
}

export async function verifyStaffCredentials(
  work: Work,
  { tenantId, username, password }: { tenantId: number; username: unknown; password: unknown },
): Promise<VerifiedStaff | undefined> {
  const user = await findStaff(work, tenantId, username);
  if (!user?.active || !verifyPassword(String(password), user.passwordHash, work.host.legacyPasswordKey))
    return undefined;
  return { id: user.id, username: user.username, fullName: user.fullName, role: user.role };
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
