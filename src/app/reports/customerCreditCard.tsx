import { formatMoney } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import type { DashboardMetrics } from '../../domain/reports/dashboard.ts';
import { FigureCard } from './figureCard.tsx';

/** What customers bought on credit in a period, what they paid back, and what they owe now. */
export function CustomerCreditCard({
  metrics,
  periodIn,
}: {
  metrics: DashboardMetrics;
  /** Whether "(period)" is added to the name of a figure or to the notes. */
  periodIn: 'name' | 'notes';
}) {
  const { creditRevenue, creditOrders, utangPaymentsTotal, utangPaymentsCash, utangPaymentsCount } = metrics;
  const { outstandingReceivables: owed } = metrics;
  const payments = countOf(utangPaymentsCount, 'payment');
  const [ofName, ofNotes] = periodIn === 'name' ? [' (period)', ''] : ['', ' (period)'];
  return (
    <FigureCard
      title="Customer Credit"
      note={`${countOf(creditOrders, 'sale')} · ${payments}`}
      figures={[
        [`Credit Sales${ofName}`, formatMoney(creditRevenue), `${creditOrders} on credit${ofNotes}`, 'text-danger'],
        ['Payments Received', formatMoney(utangPaymentsTotal), payments + ofNotes, 'text-good'],
        ['↳ via Cash', formatMoney(utangPaymentsCash), 'Included in Expected Cash'],
        ['Outstanding (Total)', formatMoney(owed), 'All-time unpaid credit', owed > 0 ? 'text-danger' : undefined],
      ]}
    />
  );
}
