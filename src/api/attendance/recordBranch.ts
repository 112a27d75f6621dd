import { type SQL, sql } from 'drizzle-orm';

/**
 * SQL: the branch to which a time record belongs. Older records have no branch of their own, and belong to that of
 * their person.
 */
export const recordBranch: SQL = sql`coalesce(attendance_records.branch_id,
  (SELECT person.branch_id FROM pos_users person
   WHERE person.id = attendance_records.user_id AND person.orvek_account_id = attendance_records.orvek_account_id))`;
