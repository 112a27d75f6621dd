import { useState } from 'react';
import { useAuth } from '../shell/auth.ts';
import { Page } from '../shell/page.tsx';
import { Button, cx, Loaded, look } from '../ui/index.ts';
import { usePurchaseOrders } from './api.ts';
import { DialogOpener, type OpenedDialog } from './dialogs.ts';
import { OrderDialog } from './orders/orderDialog.tsx';
import { OrdersTab } from './orders/ordersTab.tsx';

/** The purchasing desk: what was ordered, what has come, and what is still to be paid. */
export default function PurchasesPage() {
  const { hasFullAccess } = useAuth();
  const orders = usePurchaseOrders();
  // In an object: a function would be taken for one that makes the next state.
  const [opened, setOpened] = useState<{ dialog: OpenedDialog }>();
  const [open] = useState(() => (dialog: OpenedDialog) => setOpened({ dialog }));
  return (
    <DialogOpener value={open}>
      <Page>
        <header className={cx(look.pageHead, 'pur-header')}>
          <h1 className={look.pageTitle}>Purchases</h1>
          {hasFullAccess && (
            <div className="pur-header-actions ml-auto flex gap-2 phone:w-full phone:*:flex-1">
              <Button kind="main" onClick={() => open((close) => <OrderDialog onClose={close} />)}>
                + New PO
              </Button>
            </div>
          )}
        </header>
        <Loaded query={orders} failed="The purchase orders did not load">
          {(orders) => <OrdersTab orders={orders} />}
        </Loaded>
      </Page>
      {opened?.dialog(() => setOpened(undefined))}
    </DialogOpener>
  );
}
