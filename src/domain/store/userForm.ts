import { formatLocalDate } from '../dates.ts';
import { may } from '../people.ts';
import type { StaffUser } from './staff.ts';

/** Fields that hold the typed text, also for numbers and days. An empty text means no value. */
type Typed =
  | 'payRate'
  | 'barcode'
  | 'terminatedAt'
  | 'birthday'
  | 'hireDate'
  | 'address'
  | 'emergencyContactName'
  | 'emergencyContactPhone'
  | 'flexStandardHoursPerDay'
  | 'flexStandardDaysPerMonth'
  | 'flexMinHoursPerVisit';

type Chosen =
  | 'username'
  | 'fullName'
  | 'role'
  | 'branchId'
  | 'branchScopeIds'
  | 'positionId'
  | 'departmentId'
  | 'payType'
  | 'paySchedule'
  | 'employmentStatus'
  | 'isFlexibleHours'
  | 'flexRoundingMinutes';

/**
 * A staff member as the staff editor sends them. It has no usual working hours, because the first schedule sets them.
 */
export type UserForm = Pick<StaffUser, Chosen> & Record<Typed, string> & { password: string };

export const EMPTY_USER_FORM: UserForm = {
  username: '',
  fullName: '',
  password: '',
  role: 'cashier',
  branchId: null,
  branchScopeIds: [],
  positionId: null,
  departmentId: null,
  payType: null,
  payRate: '',
  paySchedule: null,
  barcode: '',
  employmentStatus: 'active',
  terminatedAt: '',
  birthday: '',
  hireDate: '',
  address: '',
  emergencyContactName: '',
  emergencyContactPhone: '',
  isFlexibleHours: false,
  flexStandardHoursPerDay: '',
  flexStandardDaysPerMonth: '',
  flexMinHoursPerVisit: '',
  flexRoundingMinutes: 60,
};

/** The form for an existing staff member. Its password is empty, which keeps the old one. */
export function userFormOf(user: StaffUser): UserForm {
  const text = (value: string | number | null) => String(value ?? '');
  return {
    username: user.username,
    fullName: user.fullName,
    password: '',
    role: user.role,
    branchId: user.branchId,
    branchScopeIds: user.branchScopeIds,
    positionId: user.positionId,
    departmentId: user.departmentId,
    payType: user.payType,
    payRate: text(user.payRate),
    paySchedule: user.paySchedule,
    barcode: text(user.barcode),
    employmentStatus: user.employmentStatus,
    terminatedAt: user.terminatedAt ? formatLocalDate(user.terminatedAt) : '',
    birthday: text(user.birthday),
    hireDate: text(user.hireDate),
    address: text(user.address),
    emergencyContactName: text(user.emergencyContactName),
    emergencyContactPhone: text(user.emergencyContactPhone),
    isFlexibleHours: user.isFlexibleHours,
    flexStandardHoursPerDay: text(user.flexStandardHoursPerDay),
    flexStandardDaysPerMonth: text(user.flexStandardDaysPerMonth),
    flexMinHoursPerVisit: text(user.flexMinHoursPerVisit),
    flexRoundingMinutes: user.flexRoundingMinutes,
  };
}

/** Drops the overseen branches if the role sees every branch anyway. */
export const userPayload = (form: UserForm): UserForm => ({
  ...form,
  branchScopeIds: may(form.role, 'seeEveryBranch') ? [] : form.branchScopeIds,
});

/** The reason why this form can't be saved; undefined if it can. */
export function userFormError({ fullName, username, password }: UserForm, isNew: boolean): string | undefined {
  if (!fullName.trim() || !username.trim()) return 'Full name and username are required.';
  if (isNew && password.length < 4) return 'Password is required (minimum 4 characters).';
  if (password && password.length < 4)
    return 'Password must be at least 4 characters (or leave blank to keep current).';
  return undefined;
}

/** Letters and digits that are not easily confused. */
const BADGE_CHARACTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';

export function generateBadgeCode(): string {
  let code = '';
  while (code.length < 8) {
    // Skip the highest numbers. With them, the first characters would be more likely than the others.
    const [random = 0] = crypto.getRandomValues(new Uint8Array(1));
    if (random < BADGE_CHARACTERS.length * 8) code += BADGE_CHARACTERS[random % BADGE_CHARACTERS.length];
  }
  return code;
}
