export const MAX_DEPARTMENT_NAME = 80;

/** A group of the staff, without any effect on rights. */
export interface Department {
  id: number;
  name: string;
  /** If false, this department is no longer offered. People who have it keep it. */
  isActive: boolean;
  createdAt: string;
  updatedAt: string;
}

export type DepartmentForm = Partial<Pick<Department, 'name' | 'isActive'>>;
