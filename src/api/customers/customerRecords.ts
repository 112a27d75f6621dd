import type { customerLedgerTable, customersTable } from '../../database/schema/index.ts';
import { type Debt, NO_DEBT } from './debts.ts';

export function customerRecord(customer: typeof customersTable.$inferSelect, debt: Debt = NO_DEBT) {
  const { syncId, orvekAccountId, updatedAt, ...fields } = customer;
  return { ...fields, creditLimit: fields.creditLimit === null ? null : Number(fields.creditLimit), ...debt };
}

export function ledgerRecord(entry: typeof customerLedgerTable.$inferSelect) {
  const { syncId, orvekAccountId, deviceId, updatedAt, ...fields } = entry;
  return { ...fields, amount: Number(fields.amount) };
}
