import { may, type Right, type Role } from '../../domain/people.ts';
import type { Days } from '../../domain/period.ts';
import type { useAct } from '../ui/index.ts';

export type AttendanceTab = 'overview' | 'me' | 'requests' | 'schedules' | 'payroll' | 'admin';

interface Tab {
  value: AttendanceTab;
  label: string;
  /** The right that a user needs to see the tab. If it is undefined, everybody sees the tab. */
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

/** The tabs of the attendance screen that a role may see. */
export const tabsOf = (role: Role): Tab[] => TABS.filter(({ right }) => !right || may(role, right));

/** Cards of the "Admin" tab that other screens link to. The settings list them, because people look for them there. */
export const adminTabLinks = [
  { name: 'Users', href: '/attendance#users' },
  { name: 'Positions', href: '/attendance#positions' },
  { name: 'Late & OT Policy', href: '/attendance#late-ot-policy' },
] as const;

/** What each tab gets from the page. */
export interface TabProps {
  /** The period that is chosen above the tabs. */
  days: Days;
  /** The filters and expanded days of the log. They stay while another tab is open. */
  log: LogView;
  onLog: (changes: Partial<LogView>) => void;
  /** Runs an action. If it fails, the reason is shown under the tabs. */
  act: ReturnType<typeof useAct>['act'];
  isBusy: boolean;
}

/** The filters and expanded days of the attendance log. */
export interface LogView {
  /** Null if nobody is chosen. */
  userId: number | null;
  status?: 'open' | 'closed';
  search: string;
  /** The days whose shifts are shown. */
  expanded: ReadonlySet<string>;
}

const REMEMBERED = 'orvek_attendance_tab';

/**
 * The tab to open first. Managers and admins see the tab of a link or, without one, the last choice on this device, if
 * they may see it.
 */
export function firstTab(role: Role, hash = ''): AttendanceTab {
  if (!may(role, 'seePay')) return 'requests';
  const wanted = adminTabLinks.some(({ href }) => hash && href.endsWith(hash)) ? 'admin' : readRemembered();
  return tabsOf(role).find(({ value }) => value === wanted)?.value ?? 'overview';
}

export function rememberTab(tab: AttendanceTab): void {
  try {
    localStorage.setItem(REMEMBERED, tab);
  } catch {
    // Without storage the tab is not remembered.
  }
}

function readRemembered(): string | null {
  try {
    return localStorage.getItem(REMEMBERED);
  } catch {
    return null;
  }
}
