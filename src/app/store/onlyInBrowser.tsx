import type { ReactNode } from 'react';
import { isMobileAppRuntime, Notice } from '../ui/index.ts';

/**
 * The reason why something does not work in the phone app, for a button: `obstacle={onlyInBrowser('The export')}`.
 * False elsewhere.
 */
export const onlyInBrowser = (what: string): string | false =>
  isMobileAppRuntime() && `${what} is only available from the web app — sign in there to use it.`;

/** Shows the reason in place of a part that does not work in the phone app: `<OnlyInBrowser what="The export">…` */
export function OnlyInBrowser({ what, children }: { what: string; children: ReactNode }) {
  const reason = onlyInBrowser(what);
  return reason ? <Notice>{reason}</Notice> : children;
}
