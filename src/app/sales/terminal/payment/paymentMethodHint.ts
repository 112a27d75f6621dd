import { useState } from 'react';
import type { PaymentMethod } from '../../../../domain/sales/orders.ts';
import { paymentMethodHint } from '../../../../domain/sales/paymentMethodHint.ts';
import type { CartTotals } from '../../../../domain/sales/pricing.ts';
import { useIsTouchScreen } from '../../../ui/index.ts';
import { useTerminal } from '../terminal.ts';
import type { PaymentChoice } from './methods.ts';

/**
 * The hint for typed text that looks meant for another payment method. The fields for cash and for the customer report
 * their text with `setTyped`.
 */
export function usePaymentMethodHint(
  { amountDue }: CartTotals,
  methods: readonly PaymentChoice[],
): [meant: string | undefined, setTyped: (text: string) => void] {
  const { method, cashReceived, ewalletRef } = useTerminal((terminal) => terminal.payment);
  const [typed, setTyped] = useState({ method, text: '' });
  const isByFinger = useIsTouchScreen();
  const text = typed.method === method ? typed.text : '';
  const stands: Record<PaymentMethod, string> = {
    cash: text || String(cashReceived),
    ewallet: ewalletRef,
    credit: text,
    split: '',
  };
  const hasNoWallet = methods.some((each) => each.method === 'ewallet' && each.disabled);
  const meant = method === 'cash' && hasNoWallet ? undefined : paymentMethodHint(method, stands[method], amountDue);
  // On a touch screen, the hint doesn't name a key.
  return [isByFinger ? meant?.replace(/ \(F\d+\)/, '') : meant, (text) => setTyped({ method, text })];
}
