import type { TourStep } from '../../shell/tours/tour.tsx';

export const FUND_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.fund-balance',
    title: 'Fund balance',
    body: "This is your store's revolving cash float — the working cash that cycles through the register. If it goes negative, it needs replenishing.",
  },
  {
    target: '.fund-controls',
    title: 'Filter & add entries',
    body: 'Filter entries by date range or category, and add a manual entry — like an owner top-up or a cash advance — with + Add Entry.',
  },
  {
    target: '.fund-ledger',
    title: 'The ledger',
    body: 'Every IN (replenishments) and OUT (register pay-ins, PO cash payments, cash advances) is logged here with a running balance. Auto-posted entries are tagged "auto" and come from other parts of the app.',
  },
];
