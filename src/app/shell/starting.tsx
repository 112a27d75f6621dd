import { SignInCard, SignInPage } from './signIn/parts.tsx';

/** While the phone opens its data; the very first time that takes some seconds. */
export function Starting() {
  return (
    <SignInPage>
      <SignInCard title="Opening your shop…">
        <p className="text-ink-2" role="status">
          The first time, this takes a moment.
        </p>
      </SignInCard>
    </SignInPage>
  );
}
