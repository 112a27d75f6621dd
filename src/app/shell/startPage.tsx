import { useAuth } from './auth.ts';
import { useMenu } from './menu.ts';
import { Page } from './page.tsx';

/** Stands at "/" as long as there is no sell terminal. */
export function StartPage() {
  const { user } = useAuth();
  const names = useMenu().flatMap(({ label }) => label ?? []);
  const name = user?.fullName || user?.username;
  return (
    <Page>
      <p className="py-16 text-center text-base text-ink-2">
        {names.length
          ? `${name}, you can open ${new Intl.ListFormat('en').format(names)} from the menu.`
          : `${name}, you are signed in. There is no screen for your role yet.`}
      </p>
    </Page>
  );
}
