import { BarChart3, CalendarDays, type LucideIcon, Package, ShoppingCart } from 'lucide-react';
import { markWelcomeSeen, type OrvekAccount } from '../account.ts';
import { Tour, type TourStep } from './tour.tsx';

/** The welcome tour of a new business. */
export default function WelcomeTour({ me }: { me: OrvekAccount }) {
  return (
    <Tour
      title={`Welcome to Orvek, ${me.businessName}!`}
      intro={<Features />}
      steps={SELL_TOUR_STEPS}
      onFinish={markWelcomeSeen}
    />
  );
}

const WELCOME_FEATURES: readonly [LucideIcon, label: string, text: string][] = [
  [ShoppingCart, 'Sell', 'Ring up sales fast, even offline'],
  [Package, 'Inventory', 'Track stock, suppliers, and reorders'],
  [BarChart3, 'Reports', "See what's selling and what's not"],
  [CalendarDays, 'Attendance', 'Clock in staff and run payroll'],
];

function Features() {
  return (
    <>
      <p className="text-sm text-ink-2">Here's a quick look at what you can do.</p>
      <ul className="mt-4 space-y-3">
        {WELCOME_FEATURES.map(([Icon, label, text]) => (
          <li key={label} className="flex items-center gap-3">
            <span className="flex size-10 shrink-0 items-center justify-center rounded-md bg-accent-soft text-accent-strong">
              <Icon className="size-5" aria-hidden="true" />
            </span>
            <span>
              <b className="block text-sm font-semibold">{label}</b>
              <span className="text-sm text-ink-2">{text}</span>
            </span>
          </li>
        ))}
      </ul>
    </>
  );
}

const SELL_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.sell-toolbar',
    title: 'Search or scan',
    body: 'Search by name or scan a barcode — the product is added to the cart right away.',
  },
  {
    target: '.price-mode-pill',
    title: 'Retail / Wholesale',
    body: "Switch pricing mode here before adding items. Products without a wholesale price can't be added in Wholesale mode.",
  },
  {
    target: '.cart-main-wrap',
    title: 'The cart',
    body: 'Everything you add shows up here. Tap a row to adjust its quantity, price, or discount.',
  },
  {
    // On the phone this button is in the top bar.
    target: '.register-badge, .register-shortcuts',
    title: 'Open Register',
    body: "Open your register at the start of each shift — payments are blocked until it's open. Once it's open, Pay In/Out, Prepaid Load, and Hand Off buttons appear here too, for recording cash movements, selling mobile load, and passing your till to another cashier.",
  },
  {
    target: '.cart-action-btns',
    title: 'Hold, New Sale, Check Price',
    body: 'Hold a sale for later, start a fresh one, or check a price without adding anything to the cart.',
  },
  {
    // On the phone the payment methods appear after Charge.
    target: '.payment-btns, .charge-btn',
    title: 'Payment method',
    body: 'Choose how the customer is paying — Cash, E-Wallet, Credit, or Split between methods — before charging.',
  },
  {
    target: '.charge-btn',
    title: 'Charge',
    body: 'Completes the sale and prints the receipt. If a customer has loyalty points to earn, or you need to send this cart to another till, those options appear above once your register is open.',
  },
];
