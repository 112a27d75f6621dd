export const ROLES = ['admin', 'manager', 'multibranch', 'cashier', 'staff'] as const;
export type Role = (typeof ROLES)[number];

/**
 * The roles that have each right, in the order in which `requireRight` lists them. A new role has none until it is
 * added here.
 */
export const RIGHTS = {
  /** Decides what only an admin may, such as devices, positions, and deleting the whole catalogue. */
  runTheStore: ['admin'],
  /** Corrects everybody's hours, and marks their pay as paid. */
  runPayroll: ['admin'],
  /** Approves and corrects what happens at the tills; keeps settings, branches, staff accounts and promotions. */
  supervise: ['admin', 'manager'],
  manageCatalog: ['manager', 'admin'],
  /** Orders goods, keeps bills, and approves what others have received or paid. */
  manageBuying: ['manager', 'admin'],
  /** Plans who works when, and sets additions to pay and deductions. */
  manageStaff: ['manager', 'admin'],
  /** Sees the hours, leave and pay of others. */
  seePay: ['manager', 'admin', 'multibranch'],
  decideRequests: ['admin', 'multibranch'],
  /** Sees the books, the dashboard, and the totals of hours. */
  seeBooks: ['admin', 'multibranch'],
  /** Sees the closes and sales of others. */
  seeAllSales: ['admin', 'manager', 'multibranch'],
  /** Sees the attendance page and the totals of their own sales. */
  seeOwnWork: ['admin', 'manager', 'multibranch', 'cashier'],
  useTill: ['cashier', 'manager', 'admin'],
  /**
   * Closes a register or hands off an e-wallet without a supervisor. A supervisor with this right may approve their own
   * actions.
   */
  signAlone: ['admin', 'multibranch', 'staff'],
  /** Sees every branch. People without this right see the sales, hours and pay of the branches that they oversee. */
  seeEveryBranch: ['admin', 'manager', 'cashier', 'staff'],
} as const satisfies Record<string, readonly Role[]>;

export type Right = keyof typeof RIGHTS;

/** Whether a role has a right. Without a role, nobody is signed in, and the answer is no. */
export function may(role: Role | undefined, right: Right): boolean {
  const roles: readonly Role[] = RIGHTS[right];
  return role !== undefined && roles.includes(role);
}

/** What each role may do, in words for the person who chooses one. */
export const ROLE_ACCESS = {
  admin: { label: 'Admin', summary: 'Full access — every page, including Settings and user management.' },
  manager: {
    label: 'Manager',
    summary:
      "Runs daily store operations: Sell, Remittance, Sales History, Customers, Reports, Inventory, Promotions, Purchases, Transfers, Attendance. Can't see Dashboard, Books, or Settings.",
  },
  multibranch: {
    label: 'Multi-Branch Manager',
    summary:
      'Oversight only, limited to their assigned branches: Dashboard, Books (P&L), and Attendance approvals. No Sell, Inventory, or Purchases — not a till role.',
  },
  cashier: {
    label: 'Cashier',
    summary:
      'Front-of-till: Sell, Remittance, Sales History, Customers, Reports, Inventory (view + Report Loss), Purchases (pay/receive), Attendance. No Promotions, Transfers, Dashboard, Books, or Settings.',
  },
  staff: {
    label: 'Staff',
    summary:
      "No till access by default — meant for stockroom/back-office staff who mainly clock in and out. Doesn't grant any main-nav page on its own; give them a custom position instead if they need one.",
  },
} as const satisfies Record<Role, object>;

/** The staff member who is signed in on this device. */
export interface SessionUser {
  id: number;
  username: string;
  fullName: string | null;
  role: Role;
  branchId: number | null;
  positionId: number | null;
  canSell: boolean;
}

/** Why somebody was signed out without doing it themselves. */
export interface EndedSignIn {
  name?: string;
  /** `unused`: nobody used the page for half a day. */
  why: 'newPassword' | 'dismissed' | 'unused' | 'lostData' | 'accountDeleted';
}

/** The response of `/api/auth/me` if nobody is signed in. */
export interface NobodySignedIn {
  error: string;
  /** Whether the device belongs to no business account, or not any more. */
  isUnbound: boolean;
  ended?: EndedSignIn;
}

/** Whether a person may use the till. People with the role "staff" need a position that may sell. */
export const maySell = ({ role, positionId, canSell }: Pick<SessionUser, 'role' | 'positionId' | 'canSell'>): boolean =>
  canSell && (may(role, 'useTill') || (role === 'staff' && positionId !== null));

/** The fields of a staff member that an approval needs. */
export interface Supervisor {
  id: number;
  username: string;
  fullName: string | null;
  role: Role;
}

/**
 * The reason why somebody may not approve an action; undefined if they may. Only some routes check it again
 * (`requireSupervisor`).
 */
export function approvalRefusal(supervisor: Supervisor, actingRole?: Role, actingUsername?: string) {
  const { role, username } = supervisor;
  if (!actingRole) return undefined;
  if (!may(actingRole, 'supervise')) {
    return may(role, 'supervise') ? undefined : 'That account does not have manager or admin access.';
  }
  const isOther = may(role, 'supervise') && username !== actingUsername;
  return isOther || may(role, 'runTheStore') ? undefined : 'An admin or a different manager is required.';
}

/** "AR2T" for "Ana Reyes (2nd till)" */
export function nameInitials(name?: string | null): string {
  const words = name?.split(/\s+/) ?? [];
  return words.map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0].toUpperCase()).join('') || '—';
}
