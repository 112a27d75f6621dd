/*
 * Lists the stops of a guided tour of the remittance page as plain data, each pairing a CSS
 * selector with the text shown for it.
 */
import type { TourStep } from '../../shell/tours/tour.tsx';

/**
 * Targets are class selectors, so renaming one of these classes in the page's markup means
 * changing it here too.
 */
export const REMITTANCE_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.remit-filters',
    title: 'Filter transactions',
    body: 'Narrow the list by direction (Send/Receive), platform, or date range.',
  },
  {
    target: '.remit-new-btn',
    title: 'Start a transaction',
    body: "Record a customer's cash-in (Send) or cash-out (Receive) e-wallet transaction. Your register needs to be open with an e-wallet account first.",
  },
  {
    target: '.remit-kpi',
    title: "Today's totals",
    body: "See how many transactions you've handled, and your total Sent vs. Received amounts.",
  },
  {
    target: '.remit-table-wrap',
    title: 'Transaction history',
    body: "Every remittance transaction is listed here — View for full details, or Print to reprint the customer's receipt.",
  },
];
