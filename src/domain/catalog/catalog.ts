/** A group of products. */
export interface Category {
  id: number;
  name: string;
}

/** A company that the shop buys from. */
export interface Supplier {
  id: number;
  companyName: string;
  contactPerson: string | null;
  contactDetails: string | null;
  /** Days from order to delivery. Null for the shop's default. */
  leadTimeDays: number | null;
}

/** A supplier as the form sends them. A new one only needs a name. */
export type SupplierForm = Partial<Omit<Supplier, 'id'>> & Pick<Supplier, 'companyName'>;

/** The passwords that confirm deleting the whole catalogue: the owner's, or those of two admins. */
export type WipeAuthority = { ownerPassword: string } | { adminApprovals: { username: string; password: string }[] };
