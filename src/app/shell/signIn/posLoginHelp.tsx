import { SignInCard, SignInPage } from './parts.tsx';

/** The help page for staff who have forgotten their username or password. */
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
            <b className="font-semibold text-ink">Admins:</b> see usernames and set new passwords under Settings →
            Users.
          </p>
          <p>
            <b className="font-semibold text-ink">Owners:</b> if no admin can sign in anymore, press “Owner: get a new
            admin login” under the staff login on the shop's computer. It asks for the email and password of the Orvek
            Account. If no staff member has signed in yet, you see a staff login when you sign in to the account.
          </p>
        </div>
      </SignInCard>
    </SignInPage>
  );
}
