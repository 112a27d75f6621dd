import type { EmptiesOnHandGroup } from '../../../../domain/catalog/productReports.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { countOf, sum } from '../../../../domain/numbers.ts';
import { cx, Empty, Loaded, PlainTable, Td, Th } from '../../../ui/index.ts';
import { useEmptiesOnHand } from '../../api.ts';
import { Panel } from './panel.tsx';

/** What suppliers owe for bottles and crates. */
export const depositTotal = (groups: readonly EmptiesOnHandGroup[] = []) =>
  sum(groups, ({ totalDepositValue }) => totalDepositValue);

export function EmptiesOnHandPanel({ onHide }: { onHide: () => void }) {
  const empties = useEmptiesOnHand();
  const { data: groups } = empties;
  return (
    <Panel
      title="Empties on Hand · refundable deposits"
      note={
        groups &&
        `Total owed back by suppliers: ${formatMoney(depositTotal(groups))} across ${countOf(groups.length, 'supplier')}.`
      }
      onHide={onHide}
    >
      <Loaded query={empties} failed="Couldn't load the empties">
        {(groups) =>
          groups.length === 0 ? (
            <Empty title="No container deposits tracked yet. Flag a product as “Container deposit (refundable)” in its edit modal to start tracking empties here." />
          ) : (
            <div className="overflow-y-auto border-t border-line wide:max-h-74">
              {groups.map((group) => (
                <Group key={group.supplierId} {...group} />
              ))}
              <p className="px-4 py-3 text-sm text-ink-2 phone:px-3">
                <b className="font-semibold">How refunds work:</b> When the supplier picks up the empties and pays cash
                → record it on the Sell page with Pay In/Out (reason: “Empties refund”). When the supplier credits your
                next invoice → enter the next PO at the already-discounted total. Reduce the empties stock by editing
                the product or using Supplier Returns.
              </p>
            </div>
          )
        }
      </Loaded>
    </Panel>
  );
}

/** The cells have narrow margins on a phone, because the product names need the room. */
const narrow = 'phone:px-1.5! phone:first:pl-3! phone:last:pr-3!';

function Group({ supplierName, itemCount, totalEmpties, totalDepositValue, items }: EmptiesOnHandGroup) {
  return (
    <section className="border-b border-line">
      <div className="flex flex-wrap items-baseline gap-x-3 px-4 pt-3 pb-1 phone:px-3">
        <h3 className="mr-auto font-semibold">{supplierName ?? '— No supplier assigned —'}</h3>
        <span className="money font-semibold">{formatMoney(totalDepositValue)}</span>
        <span className="money text-sm text-ink-2">({countOf(totalEmpties, 'container')})</span>
      </div>
      {items.length === 0 ? (
        <p className="px-4 pb-3 text-sm text-ink-2 phone:px-3">
          {countOf(itemCount, 'deposit product')} tracked, none on hand right now.
        </p>
      ) : (
        <PlainTable>
          <thead>
            <tr>
              {['Item', 'On hand', 'Deposit each', 'Owed back'].map((name, at) => (
                <Th key={name} number={at > 0} className={cx('static! bg-transparent!', narrow)}>
                  {name}
                </Th>
              ))}
            </tr>
          </thead>
          <tbody>
            {items.map(({ id, name, stock, costPrice, depositValue }) => (
              <tr key={id}>
                <Td className={cx('w-full max-w-0 border-0! phone:whitespace-normal', narrow)} title={name}>
                  {name}
                </Td>
                {[stock, formatMoney(costPrice), formatMoney(depositValue)].map((figure, at) => (
                  <Td
                    // biome-ignore lint/suspicious/noArrayIndexKey: there are always three, which never change places
                    key={at}
                    number
                    className={cx('border-0!', narrow)}
                  >
                    {figure}
                  </Td>
                ))}
              </tr>
            ))}
          </tbody>
        </PlainTable>
      )}
    </section>
  );
}
