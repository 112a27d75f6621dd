import { useQuery } from '@tanstack/react-query';
import type {
  Customer,
  CustomerForm,
  CustomerPaymentForm,
  CustomerStatementEntry,
} from '../../domain/customers/customers.ts';
import { get, getDeviceId, post, put, remove } from '../shell/api.ts';

/**
 * All customers with their balances. `always` reads them again after a change. `once` reads them only if they are not
 * cached yet, so that sales of other tills cause no requests here.
 */
export const useCustomers = (reads: 'always' | 'once' | 'never' = 'always') =>
  useQuery({
    queryKey: ['customers'],
    queryFn: () => get<Customer[]>('/api/customers'),
    enabled: ({ state }) => reads === 'always' || (reads === 'once' && state.data === undefined),
  });
/** The customer with this id; undefined without an id. */
export function useCustomer(id: number | undefined): Customer | undefined {
  const { data } = useCustomers(id === undefined ? 'never' : 'always');
  return data?.find((customer) => customer.id === id);
}
export const useCustomerLedger = (id: number) =>
  useQuery({
    queryKey: ['customers', id, 'ledger'],
    queryFn: () => get<CustomerStatementEntry[]>(`/api/customers/${id}/ledger`),
  });

export const createCustomer = (form: CustomerForm) => post<Customer>('/api/customers', form);
export const updateCustomer = (id: number, form: Partial<CustomerForm>) => put<Customer>(`/api/customers/${id}`, form);
export const deleteCustomer = (id: number) => remove(`/api/customers/${id}`);
export const deleteAllCustomers = () => remove('/api/customers/all');
export const findByReferralCode = (code: string) => get<Customer>(`/api/customers/by-code/${encodeURIComponent(code)}`);
export const recordCustomerPayment = (id: number, form: Omit<CustomerPaymentForm, 'deviceId'>) =>
  post<CustomerStatementEntry>(`/api/customers/${id}/payments`, { ...form, deviceId: getDeviceId() });
