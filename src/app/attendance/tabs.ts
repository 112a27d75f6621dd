import type { Role } from '../../domain/people.ts';

export type AttendanceTab = 'overview' | 'me' | 'requests' | 'schedules' | 'payroll' | 'admin';

interface Tab {
  value: AttendanceTab;
  label: string;
  /** Who sees it; everybody unless told. */
  roles?: readonly Role[];
}

/** They see everybody's time records. */
const APPROVERS: readonly Role[] = ['admin', 'manager', 'multibranch'];

const TABS: readonly Tab[] = [
  { value: 'overview', label: 'Overview', roles: APPROVERS },
  { value: 'me', label: 'My Info' },
  { value: 'requests', label: 'Requests' },
  { value: 'schedules', label: 'Schedules', roles: ['admin', 'manager'] },
  { value: 'payroll', label: 'Payroll', roles: APPROVERS },
  { value: 'admin', label: 'Admin', roles: ['admin'] },
];

/** The parts of the attendance screen that somebody sees. */
export const tabsOf = (role: Role): Tab[] => TABS.filter(({ roles }) => !roles || roles.includes(role));

/** Who gets everybody's hours added up, on the screen and as files. */
export const seesSums = (role: Role): boolean => role === 'admin' || role === 'multibranch';

const REMEMBERED = 'orvek_attendance_tab';

/** Who oversees others begins where this device was last, unless that is not for them. */
export function firstTab(role: Role): AttendanceTab {
  if (!APPROVERS.includes(role)) return 'requests';
  const remembered = readRemembered();
  return tabsOf(role).find(({ value }) => value === remembered)?.value ?? 'overview';
}

export function rememberTab(tab: AttendanceTab): void {
  try {
    localStorage.setItem(REMEMBERED, tab);
  } catch {
    // Costs the preference, not the work.
  }
}

function readRemembered(): string | null {
  try {
    return localStorage.getItem(REMEMBERED);
  } catch {
    return null;
  }
}
