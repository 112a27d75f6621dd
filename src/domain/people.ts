export type Role = keyof typeof ROLE_ACCESS;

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
} as const;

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

/** Whether the till is for them. Staff of the stockroom sell only where their position says so. */
export const maySell = ({ role, positionId, canSell }: Pick<SessionUser, 'role' | 'positionId' | 'canSell'>): boolean =>
  canSell && role !== 'multibranch' && (role !== 'staff' || positionId !== null);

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
  if (actingRole === 'cashier' && role !== 'manager' && role !== 'admin') {
    return 'That account does not have manager or admin access.';
  }
  if (actingRole === 'manager' && role !== 'admin' && (role !== 'manager' || username === actingUsername)) {
    return 'An admin or a different manager is required.';
  }
}

/** "Ana Reyes (2nd till)" is "AR2T": of signs none. */
export function nameInitials(name?: string | null): string {
  const words = name?.split(/\s+/) ?? [];
  return words.map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0].toUpperCase()).join('') || '—';
}
