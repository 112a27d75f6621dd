import { ROLES, type Role } from '../people.ts';

/** A position gives one of these roles to the people who get it. */
export const ACCESS_LEVELS = ROLES;
export type AccessLevel = Role;

export const MAX_POSITION_NAME = 60;

/** A job title. */
export interface Position {
  id: number;
  name: string;
  accessLevel: AccessLevel;
  /** May sell at the till. */
  canSell: boolean;
  /** Whether this is one of the `DEFAULT_POSITIONS`. Its name and its access level can't be changed. */
  isDefault: boolean;
  /** If false, this position is no longer offered. People who have it keep it. */
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

export type PositionForm = Partial<Pick<Position, 'name' | 'accessLevel' | 'canSell' | 'isActive'>>;

/**
 * Don't rename these: staff without a position get the one whose name in lower case is their role. "Multi-Branch
 * Manager" doesn't match `multibranch`, so it has to be assigned by hand.
 */
export const DEFAULT_POSITIONS: readonly Pick<Position, 'name' | 'accessLevel' | 'canSell'>[] = [
  { name: 'Admin', accessLevel: 'admin', canSell: true },
  { name: 'Manager', accessLevel: 'manager', canSell: true },
  { name: 'Multi-Branch Manager', accessLevel: 'multibranch', canSell: true },
  { name: 'Cashier', accessLevel: 'cashier', canSell: true },
  { name: 'Staff', accessLevel: 'staff', canSell: false },
];
