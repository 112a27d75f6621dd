import { formatMoney, formatPlusMinus } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import type { RemittanceSummary } from '../../domain/register/remittance.ts';
import type { DataOrReason } from '../../domain/reports/orReason.ts';
import { NotLoaded } from '../ui/index.ts';
import type { usePeriodRemittances } from './api.ts';
import { FigureCard } from './figureCard.tsx';

/** The totals of a period's remittances, or the error if they did not load. */
export function RemittanceCard({
  summary,
  query: { error, refetch },
}: {
  summary: DataOrReason<RemittanceSummary> | undefined;
  query: ReturnType<typeof usePeriodRemittances>;
}) {
  if (typeof summary !== 'object') {
    return error && <NotLoaded line title="Couldn't load the remittances." error={error} again={refetch} />;
  }
  const { count, sent, received, fees, principal, cash, ewallet } = summary;
  return (
    <FigureCard
      title="Remittance"
      note={`${countOf(count, 'txn')} · ${sent} sent / ${received} received`}
      figures={[
        ['Fees Earned', formatMoney(fees), 'Service fees collected', 'text-amber'],
        ['Cash Drawer Effect', formatPlusMinus(cash), 'Net cash change', cash >= 0 ? 'text-good' : 'text-danger'],
        ['Principal Volume', formatMoney(principal), 'Total send / receive'],
        [
          'E-Wallet Effect',
          formatPlusMinus(ewallet),
          'Net e-wallet change',
          ewallet >= 0 ? 'text-amber' : 'text-danger',
        ],
      ]}
    />
  );
}
