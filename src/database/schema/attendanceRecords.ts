import { desc, isNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, day, flag, id, instant, updatedAt } from './columns.ts';
import { usersTable } from './posUsers.ts';

/** Clock-ins with their clock-outs. */
export const attendanceRecordsTable = sqliteTable(
  'attendance_records',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    userId: integer('user_id')
      .notNull()
      .references(() => usersTable.id, { onDelete: 'cascade' }),
    userSyncId: text('user_sync_id'),
    userName: text('user_name').notNull(),
    branchId: integer('branch_id'),
    branchSyncId: text('branch_sync_id'),
    clockIn: instant('clock_in').notNull(),
    /** Null while the person is on duty. */
    clockOut: instant('clock_out'),
    durationMinutes: integer('duration_minutes'),
    /** The day of the clock-in, in the shop's calendar. */
    dayBucket: day('day_bucket').notNull(),
    notes: text('notes'),
    createdBy: integer('created_by'),
    createdByName: text('created_by_name'),
    editedBy: integer('edited_by'),
    editedByName: text('edited_by_name'),
    /**
     * Whether this day is closed for the person, who then can't clock in on it again, because payroll relies on its
     * hours.
     */
    dayClosed: flag('day_closed').notNull().default(false),
    dayClosedAt: instant('day_closed_at'),
    dayClosedBy: integer('day_closed_by'),
    dayClosedByName: text('day_closed_by_name'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('attendance_one_open_per_user_idx').on(t.orvekAccountId, t.userId).where(isNull(t.clockOut)),
    uniqueIndex('attendance_sync_id_idx').on(t.syncId),
    index('attendance_records_branch_idx').on(t.branchId),
    index('attendance_tenant_day_idx').on(t.orvekAccountId, desc(t.dayBucket)),
    index('attendance_tenant_updated_idx').on(t.orvekAccountId, desc(t.updatedAt)),
    index('attendance_tenant_user_clockin_idx').on(t.orvekAccountId, t.userId, desc(t.clockIn)),
  ],
);
