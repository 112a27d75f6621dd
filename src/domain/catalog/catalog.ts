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
  /** Days from order to delivery; without them the shop's usual ones count. */
  leadTimeDays: number | null;
}

/** As it is sent: of a new one the name is enough. */
export type SupplierForm = Partial<Omit<Supplier, 'id'>> & Pick<Supplier, 'companyName'>;

/** Who may delete the whole catalogue: the owner, or two administrators together. */
export type WipeAuthority = { ownerPassword: string } | { adminApprovals: { username: string; password: string }[] };
