import { ROLES, type Role } from '../people.ts';

/** The rights that a position gives: they become the role of whoever gets it. */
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
  /** Every shop has it: its name and its rights stay. */
  isDefault: boolean;
  /** Else nobody new gets it. */
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

export type PositionForm = Partial<Pick<Position, 'name' | 'accessLevel' | 'canSell' | 'isActive'>>;

/** The name of each is the role that goes with it; only a multi-branch manager is given theirs by hand. */
export const DEFAULT_POSITIONS: readonly Pick<Position, 'name' | 'accessLevel' | 'canSell'>[] = [
  { name: 'Admin', accessLevel: 'admin', canSell: true },
  { name: 'Manager', accessLevel: 'manager', canSell: true },
  { name: 'Multi-Branch Manager', accessLevel: 'multibranch', canSell: true },
  { name: 'Cashier', accessLevel: 'cashier', canSell: true },
  { name: 'Staff', accessLevel: 'staff', canSell: false },
];
