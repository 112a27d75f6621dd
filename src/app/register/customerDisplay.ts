import { useEffect } from 'react';

/** What the customer's screen is told of that is no sale. */
export type DisplayMessage =
  /** The till takes nobody, and takes customers again. */
  | { type: 'register-closing' | 'register-closing-cancelled' }
  | { type: 'load-txn'; amount: number; fee: number; total: number; payMethod: 'cash' | 'ewallet' }
  | {
      type: 'remittance-txn';
      direction: 'send' | 'receive';
      platform: string;
      amount: number;
      serviceFee: number;
      total: number;
      payMethod: 'cash' | 'ewallet';
    };

/** The customer's screen is another window of the same till. */
export function tellCustomerDisplay(message: DisplayMessage) {
  const display = openDisplay();
  display?.postMessage(message);
  display?.close();
}

/** Covers the customer's screen while the till is closed, and tells it again when it asks. */
export function useClosedDisplay(isClosed: boolean) {
  useEffect(() => {
    const display = openDisplay();
    if (!display) return;
    const message: DisplayMessage = { type: isClosed ? 'register-closing' : 'register-closing-cancelled' };
    display.onmessage = ({ data }) => data?.type === 'request-state' && display.postMessage(message);
    display.postMessage(message);
    return () => display.close();
  }, [isClosed]);
}

const openDisplay = () =>
  'BroadcastChannel' in globalThis ? new BroadcastChannel('orvek-customer-display') : undefined;
