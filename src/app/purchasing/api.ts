import type { PurchaseDraftForm, PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { post } from '../shell/api.ts';

export const createPurchaseDraft = (form: PurchaseDraftForm) => post<PurchaseOrder>('/api/purchase-orders/draft', form);
