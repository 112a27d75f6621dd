import type { ReactNode } from 'react';
import { isMobileAppRuntime, Notice } from '../ui/index.ts';

/** Why a phone's own engine can't do it: the obstacle of a button, `obstacle={onlyInBrowser('The export')}`. */
export const onlyInBrowser = (what: string): string | false =>
  isMobileAppRuntime() && `${what} is only available from the web app — sign in there to use it.`;

/** The same as a line in place of what can't be used: `<OnlyInBrowser what="The export">…` */
export function OnlyInBrowser({ what, children }: { what: string; children: ReactNode }) {
  const reason = onlyInBrowser(what);
  return reason ? <Notice>{reason}</Notice> : children;
}
