import { useEffect } from 'react';
import { displayCart } from '../../../domain/sales/displayMessages.ts';
import type { CartTotals } from '../../../domain/sales/pricing.ts';
import { pricingCustomerId } from '../../../domain/sales/sale.ts';
import { useCustomer } from '../../customers/api.ts';
import { answerDisplay, openDisplayChannel } from '../../register/customerDisplay.ts';
import { useSettings } from '../../store/api.ts';
import { useLatest } from '../../ui/index.ts';
import { useShiftEwallet } from './payment/methods.ts';
import { useTerminal } from './terminal.ts';

/** Debounces the messages: after a burst of changes, only the last state is sent. */
const DELAY_MS = 100;

/** Sends the cart and the payment to the customer display. */
export function useDisplayFeed(totals: CartTotals) {
  const payment = useTerminal((terminal) => terminal.payment);
  const isPaying = useTerminal((terminal) => terminal.dialog === 'payment');
  const customer = useCustomer(pricingCustomerId(payment));
  const { accounts: heldAccounts } = useShiftEwallet();
  const settings = useSettings().data;
  const tell = useLatest((display?: BroadcastChannel) =>
    display?.postMessage({
      type: 'cart',
      cart: displayCart({ totals, payment, isPaying, heldAccounts, customer, settings }),
    }),
  );

  const accountIds = heldAccounts.map(({ id }) => id).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: sends again when the content of the message changes
  useEffect(() => {
    const timer = setTimeout(() => {
      if (document.hidden) return;
      const display = openDisplayChannel();
      tell.current(display);
      display?.close();
    }, DELAY_MS);
    return () => clearTimeout(timer);
  }, [totals, payment, isPaying, customer, accountIds, settings?.loyaltyEarnPerDollar]);

  useEffect(() => answerDisplay((display) => tell.current(display)), [tell]);
}
