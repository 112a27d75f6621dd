import { isNotNull } from 'drizzle-orm';
import { integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { LEAVE_KINDS } from '../../domain/attendance/requests.ts';
import { createdAt, day, flag, id, updatedAt } from './columns.ts';

/** Working hours of one person on one day, in place of the weekly ones. */
export const userScheduleOverridesTable = sqliteTable(
  'user_schedule_overrides',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    userId: integer('user_id').notNull(),
    date: day('date').notNull(),
    /** All four times null make a day off, unless it is leave. */
    morningClockIn: text('morning_clock_in'),
    morningClockOut: text('morning_clock_out'),
    afternoonClockIn: text('afternoon_clock_in'),
    afternoonClockOut: text('afternoon_clock_out'),
    isLeave: flag('is_leave').notNull().default(false),
    leaveKind: text('leave_kind', { enum: LEAVE_KINDS }),
    syncId: text('sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('user_schedule_overrides_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    uniqueIndex('user_schedule_overrides_user_date_idx').on(t.orvekAccountId, t.userId, t.date),
  ],
);
