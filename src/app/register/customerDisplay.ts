import { useEffect } from 'react';
import type { DisplayMessage } from '../../domain/sales/displayMessages.ts';

/** Sends a message to the customer display, which is another window of this till. */
export function tellCustomerDisplay(message: DisplayMessage) {
  const display = openDisplayChannel();
  display?.postMessage(message);
  display?.close();
}

/** Shows on the customer display that the till is closed, even if the display opens later. */
export function useClosedDisplay(isClosed: boolean) {
  useEffect(() => {
    const message: DisplayMessage = { type: isClosed ? 'register-closing' : 'register-closing-cancelled' };
    if (!document.hidden) tellCustomerDisplay(message);
    return answerDisplay((display) => display.postMessage(message));
  }, [isClosed]);
}

/**
 * Answers the customer display when it asks for the state, and when this tab comes to the front. A hidden tab stays
 * silent, because it may have another cart. Returns the function that stops this.
 */
export function answerDisplay(tell: (display: BroadcastChannel) => void): (() => void) | undefined {
  const display = openDisplayChannel();
  if (!display) return;
  const tellInSight = () => document.hidden || tell(display);
  display.onmessage = ({ data }) => data?.type === 'request-state' && tellInSight();
  document.addEventListener('visibilitychange', tellInSight);
  return () => {
    document.removeEventListener('visibilitychange', tellInSight);
    display.close();
  };
}

export const openDisplayChannel = () =>
  'BroadcastChannel' in globalThis ? new BroadcastChannel('orvek-customer-display') : undefined;
