import type { ReactNode } from 'react';
import { isMobileAppRuntime, Notice } from '../ui/index.ts';

/** What a phone's own engine can't do: there a line says so in its place. `<OnlyInBrowser what="The export">…` */
export function OnlyInBrowser({ what, children }: { what: string; children: ReactNode }) {
  if (!isMobileAppRuntime()) return children;
  return <Notice>{`${what} is only available from the web app — sign in there to use it.`}</Notice>;
}
