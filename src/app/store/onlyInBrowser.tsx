import { isMobileAppRuntime, Notice } from '../ui/index.ts';

/** Tells on a phone, before anybody tries, that its own engine can't do this: `<OnlyInBrowser what="The export" />` */
export function OnlyInBrowser({ what }: { what: string }) {
  if (!isMobileAppRuntime()) return null;
  return <Notice className="mb-4">{`${what} is only available from the web app — sign in there to use it.`}</Notice>;
}
