import { formatMoney, formatSignedMoney } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import type { DashboardMetrics } from '../../domain/reports/dashboard.ts';
import { BEFORE_REFUNDS } from '../../domain/reports/profit.ts';
import { Card, cx, Empty, look, PlainTable, Td, Th } from '../ui/index.ts';

/* On the phone the product's name has its own line, with the figures below it in columns. */
const productRow =
  'phone:grid phone:grid-cols-[1fr_1fr_4rem] phone:border-b phone:border-line phone:px-3 phone:*:block phone:*:border-0 phone:*:px-0';

/** The `most` best-selling products of a period, by pieces sold. */
export function TopProducts({
  metrics: { topProducts },
  most,
  withProfit,
  className,
}: {
  metrics: DashboardMetrics;
  most: number;
  withProfit?: boolean;
  className?: string;
}) {
  const revenue = cx(!withProfit && 'phone:col-span-2');
  return (
    <Card
      className={className}
      title="Top Products"
      note={`${countOf(topProducts.length, 'item')}${withProfit ? ` · ${BEFORE_REFUNDS}` : ''}`}
    >
      {topProducts.length === 0 ? (
        <Empty title="No data" />
      ) : (
        <PlainTable className="phone:block">
          <thead className="phone:block">
            <tr className={cx(productRow, 'phone:bg-surface-2 phone:*:leading-9')}>
              <Th className="phone:hidden!">#&nbsp; Product</Th>
              <Th number className={revenue}>
                Revenue
              </Th>
              {withProfit && <Th number>Profit</Th>}
              <Th number>Sold</Th>
            </tr>
          </thead>
          <tbody className="phone:block">
            {topProducts.slice(0, most).map(({ productId, productName, totalRevenue, totalProfit, totalQty }, at) => (
              <tr
                key={`${productId} ${productName}`}
                className={cx(look.tableRow, productRow, 'phone:py-2 phone:*:h-auto')}
              >
                <Td
                  title={productName}
                  className={cx(look.tableName, 'phone:col-span-full phone:max-w-none phone:font-medium')}
                >
                  <span className="money inline-block w-7 text-xs text-ink-3">#{at + 1}</span>
                  {productName}
                </Td>
                <Td number className={cx('font-semibold', revenue)}>
                  {formatMoney(totalRevenue)}
                </Td>
                {withProfit && (
                  <Td number className={totalProfit < 0 ? 'text-danger' : 'text-good'}>
                    {formatSignedMoney(totalProfit)}
                  </Td>
                )}
                <Td number className="text-ink-3">
                  {totalQty}
                </Td>
              </tr>
            ))}
          </tbody>
        </PlainTable>
      )}
    </Card>
  );
}
