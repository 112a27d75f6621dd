import { SignInCard, SignInPage } from './parts.tsx';

/** For staff who forgot their username or password. */
export default function PosLoginHelp() {
  return (
    <SignInPage>
      <SignInCard title="Where to find your POS login">
        <div className="space-y-3 text-ink-2">
          <p>
            You sign in at the till with a username and password of your own. They are not the email and password of the
            Orvek Account.
          </p>
          <p>
            <b className="font-semibold text-ink">Cashiers and managers:</b> ask your admin.
          </p>
          <p>
            <b className="font-semibold text-ink">Admins:</b> Settings → Users lists every username and sets a new
            password. The first admin's login was shown once, when the account was created.
          </p>
        </div>
      </SignInCard>
    </SignInPage>
  );
}
