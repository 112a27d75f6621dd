import { isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { LEAVE_KINDS, OVERTIME_MODES, VALID_TYPES } from '../../domain/attendance/requests.ts';
import { createdAt, day, decimal, id, instant, updatedAt } from './columns.ts';

/** Requests for overtime, offset hours, other hours, a swap or leave. */
export const attendanceRequestsTable = sqliteTable(
  'attendance_requests',
  {
    id: id(),
    orvekAccountId: integer('orvek_account_id').notNull(),
    requesterUserId: integer('requester_user_id').notNull(),
    type: text('type', { enum: VALID_TYPES }).notNull(),
    targetDate: day('target_date').notNull(),
    endDate: day('end_date'),
    leaveKind: text('leave_kind', { enum: LEAVE_KINDS }),
    hoursDecimal: decimal('hours_decimal'),
    otMode: text('ot_mode', { enum: OVERTIME_MODES }),
    /** Null means the default in the settings. */
    otMultiplier: decimal('ot_multiplier'),
    newMorningClockIn: text('new_morning_clock_in'),
    newMorningClockOut: text('new_morning_clock_out'),
    newAfternoonClockIn: text('new_afternoon_clock_in'),
    newAfternoonClockOut: text('new_afternoon_clock_out'),
    swapWithUserId: integer('swap_with_user_id'),
    swapWithTargetDate: day('swap_with_target_date'),
    reason: text('reason'),
    status: text('status', { enum: ['pending', 'approved', 'rejected'] })
      .notNull()
      .default('pending'),
    approvedByUserId: integer('approved_by_user_id'),
    decidedAt: instant('decided_at'),
    decisionNotes: text('decision_notes'),
    syncId: text('sync_id'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('attendance_requests_sync_id_idx').on(t.syncId).where(isNotNull(t.syncId)),
    index('attendance_requests_requester_idx').on(t.requesterUserId),
    index('attendance_requests_target_date_idx').on(t.orvekAccountId, t.targetDate),
    index('attendance_requests_tenant_status_idx').on(t.orvekAccountId, t.status, t.createdAt),
    index('attendance_requests_created_idx').on(t.orvekAccountId, t.createdAt),
  ],
);
