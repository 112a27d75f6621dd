import { useQuery } from '@tanstack/react-query';
import { storeText } from '../ui/index.ts';
import { fetchAnswer } from './api.ts';
import { deviceHeaders } from './platform.ts';
import { queryClient, refresh } from './queries.ts';

/** The key that is set once this device belongs to a business. */
const BOUND = 'orvek_bound';

export const isBound = (): boolean => localStorage.getItem(BOUND) === '1';
export const noteBound = () => storeText(BOUND, '1');
export const forgetBound = () => localStorage.removeItem(BOUND);

/** The key with the last business of this device. It stays when the device is signed out. */
const LAST_ACCOUNT = 'orvek.lastAccount';

/** The business that this device belongs to. */
export interface OrvekAccount {
  id: number;
  email: string;
  fullName: string;
  businessName: string;
  passwordSet: boolean;
  hasSeenWelcome: boolean;
  /** The phone's engine leaves this out. */
  deploymentRegion?: 'intl' | 'ph';
  /** The phone's engine leaves this out, and so does a server that sends no mails. */
  emailVerified?: boolean;
}

export function useAccount(): OrvekAccount | undefined {
  return useQuery({ queryKey: ['orvekMe'], queryFn: fetchOrvekMe, retry: false, staleTime: 60_000 }).data ?? undefined;
}

export async function fetchOrvekMe(): Promise<OrvekAccount | null> {
  const response = await fetchAnswer('/api/orvek/me');
  if (!response.ok) return null;
  const account: OrvekAccount = await response.json();
  storeText(LAST_ACCOUNT, String(account.id));
  return account;
}

/**
 * Stores the business to which this device was just bound. Returns true if it is another one than before, or if the
 * server does not answer.
 */
export async function storeBoundBusiness(): Promise<boolean> {
  const before = localStorage.getItem(LAST_ACCOUNT);
  const account = await fetchOrvekMe().catch(() => null);
  return String(account?.id) !== before;
}

/** Records that the welcome tour was shown. If the server can't be reached, the tour appears again at a later visit. */
export async function markWelcomeSeen() {
  queryClient.setQueryData<OrvekAccount>(['orvekMe'], (account) => account && { ...account, hasSeenWelcome: true });
  const isKept = await sendAccountRequest('account/mark-welcome-seen', {}).catch(() => undefined);
  if (isKept) await refresh('orvekMe');
}

/** Thrown if the account is in use on another device, from which it can be taken over. */
export class DeviceLocked extends Error {}

/** Sends a request about the account. Errors are thrown with a message that can be shown to people. */
export async function sendAccountRequest(
  path: string,
  body: object,
  refusal = '',
  method: 'POST' | 'PUT' | 'DELETE' = 'POST',
): Promise<Record<string, unknown>> {
  const { ok, answer } = await send(method, path, body);
  if (ok) return answer;
  const { error, message } = answer;
  if (error === 'DEVICE_LOCKED') throw new DeviceLocked(String(message || 'Account active on another device.'));
  throw new Error(String(error || refusal));
}

async function send(method: string, path: string, body: object) {
  try {
    const headers = { 'content-type': 'application/json', ...deviceHeaders() };
    const response = await fetchAnswer(`/api/orvek/${path}`, { method, headers, body: JSON.stringify(body) });
    const text = await response.text();
    const answer: Record<string, unknown> = text ? JSON.parse(text) : {};
    return { ok: response.ok, answer };
  } catch {
    throw new Error(NETWORK_ERROR);
  }
}

export const NETWORK_ERROR = 'Network error. Please try again.';
