import type { TourStep } from '../../shell/tours/tour.tsx';

export const REPORTS_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.reports-period',
    title: 'Pick a period',
    body: 'Choose Today, This Week, This Month, or a custom range — every number below updates for that period. Print a summary from here too.',
  },
  {
    target: '.reports-figures',
    title: 'Your key numbers',
    body: 'Total income, revenue, profit, expenses, and payment-method split for the selected period, at a glance.',
  },
  {
    target: '.reports-revenue',
    title: 'Revenue trend',
    body: 'See your revenue over the period, broken down by Cash vs. E-Wallet.',
  },
  {
    target: '.reports-side-cards',
    title: 'Top products & more',
    body: 'Your best-selling products, plus a summary of remittance fees and customer credit for the period.',
  },
  {
    target: '.reports-history',
    title: 'Every transaction',
    body: 'Every order in the selected period — search and filter by payment method, and click to expand the full list.',
  },
];
