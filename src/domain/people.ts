export const ROLES = ['admin', 'manager', 'multibranch', 'cashier', 'staff'] as const;
export type Role = (typeof ROLES)[number];

/**
 * Who may do what. A role that isn't named in a right doesn't have it, so a new one begins with none. Screens and routes
 * ask for the same right; a refusal names its roles in this order.
 */
export const RIGHTS = {
  /** What only the owner decides: devices, positions, the store fund, and what can't be taken back. */
  runTheStore: ['admin'],
  /** Corrects everybody's hours and settles what they are paid. */
  runPayroll: ['admin'],
  /** Approves and corrects what happens at the tills; keeps settings, branches, staff accounts and promotions. */
  supervise: ['admin', 'manager'],
  manageCatalog: ['manager', 'admin'],
  /** Orders goods, keeps bills, and approves what others have received or paid. */
  manageBuying: ['manager', 'admin'],
  /** Plans who works when, and what is added to or taken off their pay. */
  manageStaff: ['manager', 'admin'],
  /** Everybody's hours, leave and pay. */
  seePay: ['manager', 'admin', 'multibranch'],
  decideRequests: ['admin', 'multibranch'],
  /** The books, the dashboard, and hours added up. */
  seeBooks: ['admin', 'multibranch'],
  /** Closes of all registers, and what was sold at all of them. */
  seeAllSales: ['admin', 'manager', 'multibranch'],
  /** The attendance page and the takings of their own sales. */
  seeOwnWork: ['admin', 'manager', 'multibranch', 'cashier'],
  useTill: ['cashier', 'manager', 'admin'],
  /** Closes a register or hands off an e-wallet without a supervisor. Supervisors with it approve their own acts. */
  signAlone: ['admin', 'multibranch', 'staff'],
  /** Others see only the branches that they oversee. */
  seeEveryBranch: ['admin', 'manager', 'cashier', 'staff'],
} as const satisfies Record<string, readonly Role[]>;

export type Right = keyof typeof RIGHTS;

/** Whoever is not signed in may nothing. */
export function may(role: Role | undefined, right: Right): boolean {
  const roles: readonly Role[] = RIGHTS[right];
  return role !== undefined && roles.includes(role);
}

/** What each role may do, as told to who chooses one. */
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

/** The staff member who works on this device. */
export interface SessionUser {
  id: number;
  username: string;
  fullName: string | null;
  role: Role;
  branchId: number | null;
  positionId: number | null;
  canSell: boolean;
}

/** Why somebody is signed out who did not do that themselves. */
export interface EndedSignIn {
  name?: string;
  /** Nobody touched the browser for half a day: `unused`. */
  why: 'newPassword' | 'dismissed' | 'unused' | 'lostData' | 'accountDeleted';
}

/** What a device is told on which nobody is signed in. */
export interface NobodySignedIn {
  error: string;
  /** It belongs to no business, or not any more. */
  isUnbound: boolean;
  ended?: EndedSignIn;
}

/** Whether the till is for them. Staff of the stockroom sell only where their position says so. */
export const maySell = ({ role, positionId, canSell }: Pick<SessionUser, 'role' | 'positionId' | 'canSell'>): boolean =>
  canSell && (may(role, 'useTill') || (role === 'staff' && positionId !== null));

/** A staff member as far as an approval needs to know them. */
export interface Supervisor {
  id: number;
  username: string;
  fullName: string | null;
  role: Role;
}

/** Why someone may not approve what the acting person does; undefined when they may. The server decides again. */
export function approvalRefusal(supervisor: Supervisor, actingRole?: Role, actingUsername?: string) {
  const { role, username } = supervisor;
  if (!actingRole) return undefined;
  if (!may(actingRole, 'supervise')) {
    return may(role, 'supervise') ? undefined : 'That account does not have manager or admin access.';
  }
  const isOther = may(role, 'supervise') && username !== actingUsername;
  return isOther || may(role, 'runTheStore') ? undefined : 'An admin or a different manager is required.';
}

/** "Ana Reyes (2nd till)" is "AR2T": of signs none. */
export function nameInitials(name?: string | null): string {
  const words = name?.split(/\s+/) ?? [];
  return words.map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0].toUpperCase()).join('') || '—';
}
