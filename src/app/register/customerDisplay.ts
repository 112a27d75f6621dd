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
    const message: DisplayMessage = { type: isClosed ? 'register-closing' : 'register-closing-cancelled' };
    if (!document.hidden) tellCustomerDisplay(message);
    return answerDisplay((display) => display.postMessage(message));
  }, [isClosed]);
}

/**
 * Tells the customer's screen how things stand when it asks, and when this tab comes to the front. A hidden tab may have
 * another cart, and is silent. Gives the function that ends it.
 */
export function answerDisplay(tell: (display: BroadcastChannel) => void): (() => void) | undefined {
  const display = openDisplay();
  if (!display) return;
  const tellInSight = () => document.hidden || tell(display);
  display.onmessage = ({ data }) => data?.type === 'request-state' && tellInSight();
  document.addEventListener('visibilitychange', tellInSight);
  return () => {
    document.removeEventListener('visibilitychange', tellInSight);
    display.close();
  };
}

export const openDisplay = () =>
  'BroadcastChannel' in globalThis ? new BroadcastChannel('orvek-customer-display') : undefined;
