/*
 * Holds the guided tour of the transfer list as plain data, pairing each explanation with a CSS
 * selector.
 */
import type { TourStep } from '../../shell/tours/tour.tsx';

/**
 * The selectors must match class names in the page's markup, so renaming a class there means
 * changing it here too.
 */
export const TRANSFERS_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.transfers-status-filter',
    title: 'Filter by status',
    body: 'Narrow the list down to just Proposed, Approved, Sent, Received, Rejected, or Cancelled transfers.',
  },
  {
    target: '.transfers-propose-btn',
    title: 'Propose a transfer',
    body: 'Start a new stock transfer request between branches. A manager or admin can propose one; only an admin can approve it.',
  },
  {
    target: '.transfers-table',
    title: 'Transfer list',
    body: 'Every transfer lives here — click a row to expand full details: items, quantities, and dates.',
  },
];
