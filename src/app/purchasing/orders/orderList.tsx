/*
 * Draws a long list of order cards inside a page that scrolls as a whole, optionally split under
 * two titles. Orders and titles are flattened into one array of rows, and the virtualizer picks
 * which rows to draw. Padding on the box stands in for the rows left out, so the page keeps its
 * full height.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { isStillToPay } from '../../../domain/purchasing/orderState.ts';
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { cx, scrollerOf, useIsMobileApp } from '../../ui/index.ts';
import { PurchaseOrderCard } from './orderCard.tsx';

/**
 * Titles are rows of their own, so the virtualizer can measure and place them like cards.
 */
type Row = ListedOrder | { title: string; tone: string };

/**
 * Tells the two kinds of row apart by this field alone, so a title row must never get a poNumber.
 */
const isOrder = (row: Row): row is ListedOrder => 'poNumber' in row;

/** A card for each order, one open at a time. Virtualized: only the cards in or near the view are drawn. */
export function OrderList({ orders, byUrgency }: { orders: readonly ListedOrder[]; byUrgency: boolean }) {
  const isPhone = useIsMobileApp();
  // Holds one id, so opening a card closes the one that was open. Undefined means that all are
  // closed.
  const [openId, setOpenId] = useState<number>();
  const rows = useMemo(() => (byUrgency ? grouped(orders) : orders), [orders, byUrgency]);
  const box = useRef<HTMLDivElement>(null);
  const [above, setAbove] = useState(0);
  // Sizes are estimates until measureElement reports the real height of a drawn row.
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scrollerOf(box.current),
    estimateSize: (at) => (isOrder(rows[at]!) ? (isPhone ? 230 : 74) : 24),
    // Keys by order id let a measured height follow its order when the list is sorted or filtered
    // anew.
    getItemKey: (at) => {
      const row = rows[at]!;
      return isOrder(row) ? row.id : row.title;
    },
    gap: 8,
    overscan: 5,
    scrollMargin: above,
  });
  // Measure how far the list begins below the top of the page. This changes when something opens above the list.
  useLayoutEffect(() => {
    // The effect has no dependency list and runs after each render. Adding scrollTop makes the
    // result independent of scrolling: a top of 80 at scroll 120 and a top of -40 at scroll 240
    // both give 200. Setting the same rounded number again causes no endless rendering.
    const scroller = list.scrollElement;
    if (!scroller || !box.current) return;
    const distance = box.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    setAbove(Math.round(distance + scroller.scrollTop));
  });

  const shown = list.getVirtualItems();
  // Row positions include the scroll margin, so it is subtracted for the padding. With a margin of
  // 200 and a first row at 1200, the top padding is 1000.
  const first = shown[0]?.start ?? above;
  const last = shown.at(-1)?.end ?? above;
  return (
    <div
      ref={box}
      data-count={rows.length}
      className="po-list [overflow-anchor:none]"
      style={{ paddingTop: first - above, paddingBottom: list.getTotalSize() - (last - above) }}
    >
      {shown.map(({ index, key }, at) => {
        // The index is the place among all rows, while at counts only the drawn ones. The first
        // drawn row has no margin because its start already includes the gap, and mt-2 must match
        // the gap of 8.
        const row = rows[index]!;
        return (
          <div key={key} ref={list.measureElement} data-index={index} className={cx(at > 0 && 'mt-2')}>
            {isOrder(row) ? (
              <PurchaseOrderCard
                order={row}
                isOpen={row.id === openId}
                showsUrgency={byUrgency}
                onToggle={() => setOpenId(row.id === openId ? undefined : row.id)}
              />
            ) : (
              <h2 className="flex items-center gap-2 pt-1 text-sm font-semibold text-ink-2">
                <span className={cx('size-2 rounded-full', row.tone)} /> {row.title}
              </h2>
            )}
          </div>
        );
      })}
    </div>
  );
}

/** Sorts the orders under two titles: first those still to pay, then those that are paid or cancelled. */
function grouped(orders: readonly ListedOrder[]): Row[] {
  // Both groups use the same test, so each order lands in exactly one and keeps its relative
  // order. An empty group gets no title.
  const owed = orders.filter(isStillToPay);
  const settled = orders.filter((order) => !isStillToPay(order));
  return [
    ...(owed.length > 0 ? [{ title: `Still to pay (${owed.length})`, tone: 'bg-danger' }, ...owed] : []),
    ...(settled.length > 0 ? [{ title: `Paid or cancelled (${settled.length})`, tone: 'bg-good' }, ...settled] : []),
  ];
}
