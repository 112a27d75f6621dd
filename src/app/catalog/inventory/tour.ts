import type { TourStep } from '../../shell/tours/tour.tsx';

export const INVENTORY_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.inv-kpi-strip',
    title: 'Your stock at a glance',
    body: 'Inventory cost, probable profit, and retail value — updates live as you filter below.',
  },
  {
    target: '.inv-controls',
    title: 'Search & filter',
    body: 'Find any product fast, or narrow the list to low-stock, a category, or a supplier before you act on it.',
  },
  {
    target: '.inv-add-product-btn',
    title: 'Add a product',
    body: 'This is how you add a brand-new item to your catalog.',
  },
  {
    target: '.inv-chip-row',
    title: 'Quick entry points',
    body: 'Manage your categories and supplier list, and launch a formal stock-count session from here.',
  },
  {
    target: '.inv-product-table-card',
    title: 'Your catalog',
    body: "Every product's stock, price, and quick actions — edit, adjust stock, or delete — live here.",
  },
];
