/** What the customer's screen is told of that is no sale. */
export type DisplayMessage =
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
  if (!('BroadcastChannel' in globalThis)) return;
  const display = new BroadcastChannel('orvek-customer-display');
  display.postMessage(message);
  display.close();
}
