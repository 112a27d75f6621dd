/*
 * Describes the steps of a guided tour of the dashboard, in the order of the array. Each target is
 * a CSS class that an element of the page has to carry; the revenue card and the list of shortages
 * set two of them. No type links the two sides, so a class renamed there must be renamed here too.
 */
import type { TourStep } from '../../shell/tours/tour.tsx';

export const DASHBOARD_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.dash-period-pills',
    title: 'Pick a period',
    body: 'Everything on this page reacts to this — switch between Today/Week/Month/Year/Custom, and filter to one branch if you have more than one.',
  },
  {
    target: '.dash-kpi-strip',
    title: 'Your headline numbers',
    body: 'Gross/net sales, discounts, tax, gross profit, labor cost, net margin, and expected cash/e-wallet — all for the selected period.',
  },
  {
    target: '.dash-revenue-chart',
    title: 'Revenue trend',
    body: 'Your sales trend for the selected period, broken down by Cash vs. E-Wallet, so you can spot your busiest days or hours.',
  },
  {
    target: '.dash-top-products',
    title: 'Top products',
    body: 'Your best-selling items for the period, ranked by revenue, with profit and units sold.',
  },
  {
    target: '.dash-cash-shortages',
    title: 'Cash shortages',
    body: 'Flags any register that closed with less cash than expected — click to expand and see who, when, and by how much.',
  },
];
