import { and, eq } from 'drizzle-orm';
import { customersTable as t } from '../../database/schema/index.ts';
import type { CustomerForm } from '../../domain/customers/customers.ts';
import { generateReferralCode } from '../../domain/customers/referralCode.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { clearable, type FieldReader, isNumeric, isTrue, optionalText, readFields } from '../frame/fields.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

const fields = {
  name: trimmed,
  phone: trimmed,
  email: optionalText,
  address: optionalText,
  notes: optionalText,
  birthday: optionalText,
  creditLimit: clearable((value) => (isNumeric(value) ? String(value) : refuse(400, 'Credit limit must be a number.'))),
  referredByCustomerId: (value: unknown) => (isNumeric(value) && Number(value) > 0 ? Number(value) : null),
  active: isTrue,
} satisfies Record<Exclude<keyof CustomerForm, 'referralCode' | 'syncId'>, FieldReader>;

export const readCustomerForm = (body: Body) => readFields(body, fields);

function trimmed(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : undefined;
}

/** The referral code of a new customer. A requested code must be free. Otherwise codes are drawn until one is free. */
export async function referralCodeFor(work: Work, name: string, given: unknown): Promise<string> {
  const wanted = optionalText(given)?.toUpperCase();
  if (wanted) {
    return (await findByReferralCode(work, wanted)) ? refuse(409, 'This referral code is taken.') : wanted;
  }
  for (let tries = 0; tries < 5; tries++) {
    const code = generateReferralCode(name);
    if (!(await findByReferralCode(work, code))) return code;
  }
  return `${generateReferralCode(name)}-${Date.now().toString(36).slice(-4).toUpperCase()}`;
}

export function findByReferralCode(work: Work, code: string) {
  return work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.referralCode, code)))
    .get();
}
