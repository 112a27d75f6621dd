import { useEffect } from 'react';
import type { DisplayMessage } from '../../domain/sales/displayMessages.ts';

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

export const openDisplay = () =>
  'BroadcastChannel' in globalThis ? new BroadcastChannel('orvek-customer-display') : undefined;
