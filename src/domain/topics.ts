/** The topics under which changes are announced, so that screens can load the new data. */
export type Topic =
  | 'attendance'
  | 'branches'
  | 'categories'
  | 'closingReports'
  | 'customerDisplayAds'
  | 'customers'
  | 'departments'
  | 'devices'
  | 'funds'
  | 'holidays'
  | 'orders'
  | 'pendingCarts'
  | 'positions'
  | 'products'
  | 'promotions'
  | 'purchaseOrders'
  | 'recurringBills'
  | 'remittance'
  | 'settings'
  | 'stock'
  | 'stockAdjustments'
  | 'stockTakeSessions'
  | 'stockTransfers'
  | 'supplierReturns'
  | 'suppliers'
  | 'userBranchScopes'
  | 'users';

/** A topic as it is sent to the screens. */
export type Announcement = `sync:${Topic}`;

/** The close code of a WebSocket whose session has changed. It is not an error: the page reconnects. */
export const CLOSE_NEW_SIGN_IN = 4000;
