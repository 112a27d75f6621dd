/*
 * Checks and converts the fields that a client sends for a remittance. Each key of the form has a
 * reader in one table, and readRemittanceForm applies that table to a body.
 */
import type { RemittanceForm } from '../../domain/register/remittance.ts';
import { clearable, type FieldReader, isNumeric, knownChoice, readFields, textField } from '../frame/fields.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';

const METHODS = ['cash', 'ewallet'] as const;

/**
 * Because of `satisfies`, a key that is added to RemittanceForm without a reader here does not
 * compile.
 */
const fields = {
  direction: knownChoice(['send', 'receive']),
  customerPaymentMethod: knownChoice(METHODS),
  // Anything other than 'ewallet' counts as 'cash' and is not refused.
  feePaymentMethod: (value: unknown) => (value === 'ewallet' ? 'ewallet' : 'cash'),
  platform: required,
  senderName: clearable(textField),
  senderContact: clearable(textField),
  recipientName: clearable(textField),
  recipientContact: clearable(textField),
  recipientAccount: required,
  amount,
  serviceFee: fee,
  referenceNumber: clearable(textField),
  status: knownChoice(['completed', 'pending', 'failed', 'cancelled']),
  notes: clearable(textField),
} satisfies Record<keyof RemittanceForm, FieldReader>;

export const readRemittanceForm = (body: Body) => readFields(body, fields);

/**
 * A null or blank value ends up as an empty text and is refused.
 */
function required(value: unknown, key: string): string {
  return textField(value ?? '', key).trim() || refuse(400, `${key} is required.`);
}

/**
 * Gives a plain decimal text, so '100.50' becomes '100.5'. Zero is refused.
 */
function amount(value: unknown): string {
  return isNumeric(value) && Number(value) > 0 ? String(Number(value)) : refuse(400, 'Amount must be greater than 0.');
}

/**
 * Unlike the amount, a fee of zero is accepted.
 */
function fee(value: unknown): string {
  return isNumeric(value) && Number(value) >= 0 ? String(Number(value)) : refuse(400, 'Service fee must be a number.');
}
