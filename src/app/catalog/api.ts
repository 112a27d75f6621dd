import { useQuery } from '@tanstack/react-query';
import type { Category, Supplier } from '../../domain/catalog.ts';
import type { ProductForm } from '../../domain/productForm.ts';
import type { ProductRecord } from '../../domain/products.ts';
import { get, post, put, query, remove } from '../shell/api.ts';
import { devicePlatform } from '../shell/platform.ts';

export interface ProductFilter {
  active?: boolean;
  /** Only what this branch sells or keeps. */
  branchId?: number;
}

/** Without a filter every product of the shop, inactive ones included. */
export const useProducts = (filter: ProductFilter = {}) =>
  useQuery({ queryKey: ['products', filter], queryFn: () => listProducts(filter) });
export const useCategories = () => useQuery({ queryKey: ['categories'], queryFn: listCategories });
export const useSuppliers = () => useQuery({ queryKey: ['suppliers'], queryFn: listSuppliers });

/** From the shop's own server a list brings links to the photos: the browser fetches those in sight, and only once. */
export const listProducts = (filter: ProductFilter = {}) => {
  const photos = devicePlatform() === 'web' ? 'links' : undefined;
  return get<ProductRecord[]>(`/api/products${query({ ...filter, photos })}`);
};
export const createProduct = (form: Partial<ProductForm> & Pick<ProductForm, 'name'>) =>
  post<ProductRecord>('/api/products', form);
export const updateProduct = (id: number, form: Partial<ProductForm>) =>
  put<ProductRecord>(`/api/products/${id}`, form);
export const deleteProduct = (id: number) => remove(`/api/products/${id}`);

export const listCategories = () => get<Category[]>('/api/categories');
export const createCategory = (form: Pick<Category, 'name'>) => post<Category>('/api/categories', form);

export const listSuppliers = () => get<Supplier[]>('/api/suppliers');
export const createSupplier = (form: Pick<Supplier, 'companyName'>) => post<Supplier>('/api/suppliers', form);
