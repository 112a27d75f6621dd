import { useQuery } from '@tanstack/react-query';
import type { UserPayAdjustment, UserPayAdjustmentForm } from '../../domain/payroll/payAdjustments.ts';
import { get, post, put, query, remove } from '../shell/api.ts';

/** What is added to or taken from every pay of one person. */
export const useUserPayAdjustments = (userId: number) =>
  useQuery({
    queryKey: ['user-pay-adjustments', userId],
    queryFn: () => get<UserPayAdjustment[]>(`/api/user-pay-adjustments${query({ userId })}`),
  });
export const createUserPayAdjustment = (form: UserPayAdjustmentForm & { userId: number }) =>
  post<UserPayAdjustment>('/api/user-pay-adjustments', form);
export const updateUserPayAdjustment = (id: number, changes: Partial<UserPayAdjustmentForm>) =>
  put<UserPayAdjustment>(`/api/user-pay-adjustments/${id}`, changes);
export const deleteUserPayAdjustment = (id: number) => remove(`/api/user-pay-adjustments/${id}`);
