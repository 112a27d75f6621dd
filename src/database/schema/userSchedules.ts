import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { createdAt, id, updatedAt } from './columns.ts';

/** Weekly working hours, up to five slots for each person. */
export const userSchedulesTable = sqliteTable(
  'user_schedules',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    userId: integer('user_id').notNull(),
    slot: integer('slot').notNull(),
    name: text('name').notNull().default(''),
    /** The weekdays, such as "1,2,3,4,5". 0 is Sunday. */
    daysOfWeek: text('days_of_week').notNull().default(''),
    morningClockIn: text('morning_clock_in'),
    morningClockOut: text('morning_clock_out'),
    afternoonClockIn: text('afternoon_clock_in'),
    afternoonClockOut: text('afternoon_clock_out'),
    syncId: text('sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('user_schedules_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    uniqueIndex('user_schedules_user_slot_idx').on(t.orvekAccountId, t.userId, t.slot),
    index('user_schedules_user_idx').on(t.orvekAccountId, t.userId),
  ],
);
