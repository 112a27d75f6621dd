import type { AttendanceRequest } from '../../../domain/attendance/requests.ts';
import { REQUEST_TYPE_LABELS, requestDetailsText, staffName } from '../../../domain/attendance/requestTexts.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { Badge, type Column, type Tone } from '../../ui/index.ts';

const STATUS_TONES: Record<AttendanceRequest['status'], Tone> = {
  pending: 'Amber',
  approved: 'Good',
  rejected: 'Danger',
};

export function RequestStatusPill({ status }: Pick<AttendanceRequest, 'status'>) {
  return <Badge tone={STATUS_TONES[status]}>{status.toUpperCase()}</Badge>;
}

/** The columns that all lists of requests share. */
export function requestColumns(staff: readonly StaffUser[]): Column<AttendanceRequest>[] {
  return [
    {
      name: 'Staff',
      width: 'minmax(9rem, 1fr)',
      names: true,
      cell: ({ requesterUserId }) => staffName(requesterUserId, staff),
    },
    { name: 'Type', width: '8.5rem', phone: 'below', cell: ({ type }) => REQUEST_TYPE_LABELS[type] },
    { name: 'Date', width: '6.5rem', phone: 'below', className: 'money', cell: ({ targetDate }) => targetDate },
    {
      name: 'Details',
      width: 'minmax(10rem, 2fr)',
      phone: 'line',
      cell: (request) => {
        const text = requestDetailsText(request, staff);
        return <span title={text}>{text}</span>;
      },
    },
  ];
}
