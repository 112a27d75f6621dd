import { type ReactNode, useState } from 'react';
import { type ChosenPeriod, periodLabels } from '../../domain/period.ts';
import { ALL_EXPENSES, listedExpenses } from '../../domain/purchasing/expenses.ts';
import type { OrderFilter } from '../../domain/purchasing/orderState.ts';
import { ordersCreatedIn } from '../../domain/purchasing/overview.ts';
import type { ListedOrder } from '../../domain/purchasing/purchaseOrders.ts';
import type { RegisterExpenseRow } from '../../domain/register/register.ts';
import { useReorderSuggestions } from '../catalog/api.ts';
import { useRegisterExpenses } from '../register/api.ts';
import { useAuth } from '../shell/auth.ts';
import { Page } from '../shell/page.tsx';
import { SectionTour } from '../shell/tours/sectionTour.tsx';
import { Badge, Button, cx, Loaded, look, Period, Tabs, useIsMobileApp, usePeriodDays } from '../ui/index.ts';
import { usePurchaseOrders, useRecurringBills } from './api.ts';
import { BillsTab } from './bills/billsTab.tsx';
import { DialogOpener, type OpenedDialog } from './dialogs.ts';
import { ExpensesTab } from './expenses/expensesTab.tsx';
import { PayableExpenseDialog } from './expenses/payableExpenseDialog.tsx';
import { OrderDialog } from './orders/orderDialog.tsx';
import { OrdersTab } from './orders/ordersTab.tsx';
import { KpiStrip } from './overview/kpiStrip.tsx';
import { OverviewTab } from './overview/overviewTab.tsx';
import { ReorderSuggestionsPanel, startsOpen } from './overview/reorderPanel.tsx';
import { useTopSection } from './topSection.ts';
import { PURCHASES_TOUR_STEPS } from './tour.ts';

type Tab = 'overview' | 'pos' | 'expenses' | 'recurring';

/** The purchases page: orders, deliveries, payments, and products that run out. */
export default function PurchasesPage() {
  const { may } = useAuth();
  const [tab, setTab] = useState<Tab>('pos');
  const [period, setPeriod] = useState<ChosenPeriod>({ period: 'month', from: '', to: '' });
  const [orderFilter, setOrderFilter] = useState<OrderFilter>({
    queue: 'attention',
    supplier: '',
    paymentStatus: '',
    sort: 'urgency',
  });
  const [expenseFilter, setExpenseFilter] = useState(ALL_EXPENSES);
  const [isTopShown, toggleTop] = useTopSection();
  // Wrapped in an object, because React would call a plain function to get the next state.
  const [opened, setOpened] = useState<{ dialog: OpenedDialog }>();
  const [open] = useState(() => (dialog: OpenedDialog) => setOpened({ dialog }));

  const days = usePeriodDays(period);
  const orders = usePurchaseOrders();
  // Only managers and admins may read these lists. Other people don't even see empty ones, which would look as if there
  // was nothing.
  const expenses = useRegisterExpenses(days, may('manageBuying'));
  const bills = useRecurringBills(may('manageBuying'));
  const { data: suggestions = [], isLoading: isLoadingSuggestions } = useReorderSuggestions(may('manageBuying'));
  const listed = expenses.data && listedExpenses(expenses.data, expenseFilter);

  const isOnApproval = orderFilter.queue === 'approval';
  function showApproval() {
    setOrderFilter({ ...orderFilter, queue: isOnApproval ? 'attention' : 'approval' });
    setTab('pos');
  }

  const tabs = useTabs({
    pos: orders.data?.filter(({ status }) => status !== 'cancelled').length,
    expenses: listed?.length,
    recurring: bills.data?.filter(({ active, duePeriodsCount }) => active && duePeriodsCount > 0).length,
  });
  const overviewOf = (orders: ListedOrder[], expenses?: RegisterExpenseRow[]) => (
    <OverviewTab period={period} orders={ordersCreatedIn(orders, days)} expenses={expenses} filter={expenseFilter} />
  );
  const bodies: Record<Tab, () => ReactNode> = {
    overview: () => (
      <Loaded query={orders} failed="Couldn't load the purchase orders">
        {(orders) =>
          may('manageBuying') ? (
            <Loaded query={expenses} failed="Couldn't load the expenses">
              {(expenses) => overviewOf(orders, expenses)}
            </Loaded>
          ) : (
            overviewOf(orders)
          )
        }
      </Loaded>
    ),
    pos: () => (
      <Loaded query={orders} failed="Couldn't load the purchase orders">
        {(orders) => <OrdersTab orders={orders} filter={orderFilter} onFilter={setOrderFilter} />}
      </Loaded>
    ),
    expenses: () => (
      <Loaded query={expenses} failed="Couldn't load the expenses">
        {(expenses) => <ExpensesTab expenses={expenses} filter={expenseFilter} onFilter={setExpenseFilter} />}
      </Loaded>
    ),
    recurring: () => (
      <Loaded query={bills} failed="Couldn't load the recurring bills">
        {(bills) => <BillsTab bills={bills} />}
      </Loaded>
    ),
  };

  return (
    <DialogOpener value={open}>
      <Page>
        <header className={cx(look.pageHead, 'pur-header')}>
          <h1 className={look.pageTitle}>Purchases</h1>
          <Button
            kind="quiet"
            size="icon"
            className="-ml-3"
            title={isTopShown ? 'Hide actions & stats' : 'Show actions & stats'}
            aria-expanded={isTopShown}
            onClick={toggleTop}
          >
            {isTopShown ? '▲' : '▼'}
          </Button>
          {isTopShown && may('manageBuying') && (
            <div className="pur-header-actions ml-auto flex gap-2 phone:w-full phone:*:flex-1">
              <Button
                title="Record an expense to be paid later — cashiers can each pay a portion from their own register"
                onClick={() => open((close) => <PayableExpenseDialog onClose={close} />)}
              >
                + Payable Expense
              </Button>
              <Button kind="main" onClick={() => open((close) => <OrderDialog onClose={close} />)}>
                + New PO
              </Button>
            </div>
          )}
        </header>
        {isTopShown && (
          <KpiStrip
            orders={orders.data}
            expenses={expenses.data}
            listed={listed}
            periodLabel={periodLabels[period.period]}
            isOnApproval={isOnApproval}
            onApproval={showApproval}
          />
        )}
        {isLoadingSuggestions && (
          <div className={startsOpen() ? 'h-55 [@media(height<700px)]:h-37' : 'h-11.5 phone:h-14.5'} />
        )}
        {suggestions.length > 0 && <ReorderSuggestionsPanel suggestions={suggestions} />}
        <Tabs label="Purchases" className="pur-main-tabs" tabs={tabs} chosen={tab} onChange={setTab}>
          <div className="space-y-3 pt-3">
            {(tab === 'overview' || tab === 'expenses') && (
              <div className="flex flex-wrap items-center gap-2">
                <span className="text-sm font-medium text-ink-2 phone:hidden">Period:</span>
                <Period
                  options={['today', 'week', 'month', 'year', 'all', 'custom']}
                  joint="to"
                  chosen={period}
                  onChange={setPeriod}
                />
              </div>
            )}
            {bodies[tab]()}
          </div>
        </Tabs>
      </Page>
      <SectionTour
        sectionKey="purchases"
        title="Purchases"
        intro="Track purchase orders and payable expenses to suppliers — create POs, receive stock, record payments, and act on reorder suggestions before you run out."
        steps={PURCHASES_TOUR_STEPS}
      />
      {opened?.dialog(() => setOpened(undefined))}
    </DialogOpener>
  );
}

/** The tabs, with their numbers from `counts`: orders, expenses or due bills. */
function useTabs(counts: Partial<Record<Tab, number>>) {
  const { may } = useAuth();
  const isPhone = useIsMobileApp();
  const names: [Tab, long: string, short: string][] = [
    ['overview', 'Overview', 'Overview'],
    ['pos', 'Purchase Orders', 'Orders'],
  ];
  if (may('manageBuying'))
    names.push(['expenses', 'Expenses', 'Expenses'], ['recurring', 'Recurring Bills', 'Recurring']);
  return names.map(([value, long, short]) => ({
    value,
    label: (
      <>
        {isPhone ? short : long} {!!counts[value] && <Badge className="pur-tab-badge">{counts[value]}</Badge>}
      </>
    ),
  }));
}
