import type { TourStep } from '../shell/tours/tour.tsx';

export const PURCHASES_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.pur-header-actions',
    title: 'Start something new',
    body: "Create a new purchase order to a supplier, or record a payable expense — a bill you owe that isn't inventory (rent, utilities, etc).",
  },
  {
    target: '.pur-kpi-strip',
    title: 'At a glance',
    body: "How many active POs you have, how many deliveries and payments are waiting on your approval, and this period's expense totals.",
  },
  {
    target: '.po-status-tabs',
    title: 'Working queues',
    body: "Switch between what needs your attention, what's awaiting approval, drafts, and completed orders.",
  },
  {
    target: '.po-list',
    title: 'Purchase orders',
    body: 'Every PO lives here as an expandable card — tap one to see items, payment history, and the Receive/Pay/Print actions.',
  },
];
