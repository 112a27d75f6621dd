import type { ReactNode } from 'react';
import { formatMoney } from '../../domain/money.ts';
import { shareOf } from '../../domain/numbers.ts';
import type { DashboardMetrics } from '../../domain/reports/dashboard.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';
import { Card, type Figure, Figures } from '../ui/index.ts';

/** Four figures under a card's title, hairlines between them. */
export function FigureCard({
  title,
  note,
  figures,
  children,
}: {
  title: string;
  note: string;
  figures: Figure[];
  children?: ReactNode;
}) {
  return (
    <Card title={title} note={note}>
      <Figures figures={figures} className="rounded-none! border-x-0! border-b-0! wide:*:first:pl-4" />
      {children}
    </Card>
  );
}

/** What customers paid at the sale, in cash and by e-wallet. */
export function paymentFigures({ cashRevenue, ewalletRevenue, totalRevenue }: DashboardMetrics): Figure[] {
  const share = (amount: number) => shareOf(amount, totalRevenue, 'sales');
  const paid: Record<PaidPart, Figure> = {
    cash: ['Cash Payments', formatMoney(cashRevenue), share(cashRevenue), 'text-good'],
    ewallet: ['E-Wallet Payments', formatMoney(ewalletRevenue), share(ewalletRevenue), 'text-amber'],
  };
  return Object.values(paid);
}

/** A figure that did not load or that the user may not see. The reason is shown below it. */
export const missingFigure = (label: string, reason: string | undefined): Figure => [label, '—', reason, 'text-ink-3'];
