import { useEffect, useState } from 'react';
import { type CustomerDisplayState, DEFAULT_DISPLAY } from '../../../domain/sales/customerDisplay.ts';
import {
  type CustomerDisplayCart,
  EMPTY_DISPLAY_CART,
  formatDisplayMoney,
  readDisplayCompletion,
} from '../../../domain/sales/displayMessages.ts';
import { openDisplayChannel } from '../../register/customerDisplay.ts';
import { isServerThere } from '../../shell/missedScripts.ts';
import { Ads } from './ads.tsx';
import { fetchDisplayState } from './api.ts';
import { CartSide, type TillState } from './cartSide.tsx';

const POLL_MS = 10_000;
const ASK_MS = 30_000;
const RELOAD_MS = 12 * 60 * 60 * 1000;
const RELOAD_CHECK_MS = 60_000;

/** The second screen, which faces the customer. It shows the cart and the ads, and is dark in every theme. */
export default function CustomerDisplay() {
  const state = useDisplayState();
  const till = useTillState();
  useEffect(() => {
    const openedAt = Date.now();
    const timer = setInterval(async () => {
      // While the server is off, as at night, a reload would show the browser's error page to the customers.
      if (Date.now() - openedAt < RELOAD_MS || !(await isServerThere())) return;
      console.log('[customer-display] Reloading after 12 hours, for a newer version.');
      location.reload();
    }, RELOAD_CHECK_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <main className="dark fixed inset-0 flex overflow-hidden bg-page text-ink portrait:flex-col-reverse">
      <CartSide state={state} {...till} />
      <Ads ads={state.ads}>
        <ScanToPay cart={till.cart} state={state} />
      </Ads>
    </main>
  );
}

/** Loads texts, ads and QR codes while somebody is signed in at this till. A sign-out doesn't clear them. */
function useDisplayState(): CustomerDisplayState {
  const [state, setState] = useState(DEFAULT_DISPLAY);
  useEffect(() => {
    let last = '';
    let isShown = true;
    async function read() {
      const text = await fetchDisplayState();
      if (!isShown || !text || text === last) return;
      last = text;
      setState(JSON.parse(text));
    }
    void read();
    const timer = setInterval(read, POLL_MS);
    return () => {
      isShown = false;
      clearInterval(timer);
    };
  }, []);
  return state;
}

/** Combines the messages from the till's window into one state. */
function useTillState(): TillState {
  const [till, setTill] = useState<TillState>({ cart: EMPTY_DISPLAY_CART, isClosed: false });
  useEffect(() => {
    const display = openDisplayChannel();
    if (!display) return;
    display.onmessage = ({ data }) => {
      const message = Object(data);
      if (message.type === 'ping') display.postMessage({ type: 'pong' });
      setTill((now) => afterMessage(now, message));
    };
    const ask = () => display.postMessage({ type: 'request-state' });
    ask();
    const timer = setInterval(ask, ASK_MS);
    return () => {
      clearInterval(timer);
      display.close();
    };
  }, []);
  return till;
}

function afterMessage(now: TillState, message: Readonly<Record<string, unknown>>): TillState {
  if (message.type === 'cart') {
    const cart = (message.cart as CustomerDisplayCart | null) ?? EMPTY_DISPLAY_CART;
    return { ...now, cart, completion: cart.items.length > 0 ? undefined : now.completion };
  }
  if (message.type === 'register-closing') return { ...now, isClosed: true };
  if (message.type === 'register-closing-cancelled') return { ...now, isClosed: false };
  const completion = readDisplayCompletion(message);
  return completion ? { ...now, completion, cart: EMPTY_DISPLAY_CART } : now;
}

function ScanToPay({ cart, state }: { cart: CustomerDisplayCart; state: CustomerDisplayState }) {
  const { showPayModal, payMethod, ewalletAccountId } = cart;
  const account = state.ewalletAccounts.find(({ id }) => id === ewalletAccountId);
  if (!showPayModal || !account || !(payMethod === 'ewallet' || payMethod === 'split')) return null;
  const { label, provider, qrCodeBase64 } = account;
  const amount = payMethod === 'split' ? (cart.splitEwalletAmount ?? 0) : cart.total;
  return (
    <div className="qr-card absolute inset-0 flex flex-col gap-2 p-4">
      {/* E-wallets save the code within a picture as tall as a phone, so the picture needs all the space. */}
      <img src={qrCodeBase64} alt={`${label} QR code`} className="min-h-0 w-full flex-1 object-contain" />
      <div className="flex items-baseline justify-center gap-4">
        <span className="min-w-0 truncate text-lg font-semibold">{provider ? `${label} · ${provider}` : label}</span>
        <span className="money text-3xl font-semibold">{formatDisplayMoney(amount, state.currencySymbol)}</span>
      </div>
    </div>
  );
}
