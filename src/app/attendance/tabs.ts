import { may, type Right, type Role } from '../../domain/people.ts';
import type { Days } from '../../domain/period.ts';
import type { useAct } from '../ui/index.ts';

export type AttendanceTab = 'overview' | 'me' | 'requests' | 'schedules' | 'payroll' | 'admin';

interface Tab {
  value: AttendanceTab;
  label: string;
  /** Who sees it; everybody unless told. */
  right?: Right;
}

const TABS: readonly Tab[] = [
  { value: 'overview', label: 'Overview', right: 'seePay' },
  { value: 'me', label: 'My Info' },
  { value: 'requests', label: 'Requests' },
  { value: 'schedules', label: 'Schedules', right: 'manageStaff' },
  { value: 'payroll', label: 'Payroll', right: 'seePay' },
  { value: 'admin', label: 'Admin', right: 'runPayroll' },
];

/** The parts of the attendance screen that somebody sees. */
export const tabsOf = (role: Role): Tab[] => TABS.filter(({ right }) => !right || may(role, right));

/** Parts of the "Admin" tab to which other screens lead. The settings list them, since that is where people look. */
export const staffCards = [
  { name: 'Users', href: '/attendance#users' },
  { name: 'Positions', href: '/attendance#positions' },
  { name: 'Late & OT Policy', href: '/attendance#late-ot-policy' },
] as const;

/** What each tab gets from the page. */
export interface TabProps {
  /** The period that is chosen above the tabs. */
  days: Days;
  /** What is looked at in the log stays while other tabs are. */
  log: LogView;
  onLog: (changes: Partial<LogView>) => void;
  /** Does something at once; a refusal stands under the tabs. */
  act: ReturnType<typeof useAct>['act'];
  isBusy: boolean;
}

/** What somebody looks at in the log. */
export interface LogView {
  /** Null for everybody. */
  userId: number | null;
  status?: 'open' | 'closed';
  search: string;
  /** The days whose shifts are shown. */
  opened: ReadonlySet<string>;
}

const REMEMBERED = 'orvek_attendance_tab';

/** Who oversees others begins where a link leads, else where this device was last, unless that is not for them. */
export function firstTab(role: Role, hash = ''): AttendanceTab {
  if (!may(role, 'seePay')) return 'requests';
  const wanted = staffCards.some(({ href }) => hash && href.endsWith(hash)) ? 'admin' : readRemembered();
  return tabsOf(role).find(({ value }) => value === wanted)?.value ?? 'overview';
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
