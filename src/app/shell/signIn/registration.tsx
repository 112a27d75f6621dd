import { Button, Field, Input, Notice, PasswordInput } from '../../ui/index.ts';
import { sendAccountRequest } from '../account.ts';
import type { noBusiness } from './accountFields.tsx';
import { checkNewPassword, SendForm, SignInCard } from './parts.tsx';
import { type PosLogin, posLoginIn } from './posLoginCard.tsx';

/** Registers a new business, and gets its first staff login. If that is lost, the owner signs in to get a new one. */
export default function Registration({
  business,
  onChange,
  onBack,
  onRegistered,
}: {
  business: typeof noBusiness;
  onChange: (business: typeof noBusiness) => void;
  onBack: () => void;
  onRegistered: (firstLogin?: PosLogin) => Promise<void>;
}) {
  const { repeated, ...form } = business;
  const { fullName, businessName, email, password } = form;
  const change = (field: keyof typeof noBusiness) => (text: string) => onChange({ ...business, [field]: text });

  async function submitRegistration() {
    if (!fullName || !businessName || !email || !password || !repeated) throw new Error('All fields are required.');
    checkNewPassword(password, repeated);
    await onRegistered(posLoginIn(await sendAccountRequest('register', form, 'Registration failed.')));
  }

  return (
    <SignInCard title="Create your Orvek Account">
      <Notice tone="Info" className="mb-4">
        Does your shop already use Orvek? Then sign in with its account. A new account is an empty shop.
      </Notice>
      <SendForm act="Create Account" doing="Creating account…" send={submitRegistration}>
        <Field label="Full Name">
          <Input
            value={fullName}
            placeholder="Your full name"
            autoComplete="name"
            autoFocus
            onChange={change('fullName')}
          />
        </Field>
        <Field label="Business Name">
          <Input
            value={businessName}
            placeholder="Your store or business name"
            autoComplete="organization"
            onChange={change('businessName')}
          />
        </Field>
        <Field label="Email Address">
          <Input
            type="email"
            value={email}
            placeholder="you@example.com"
            autoComplete="email"
            onChange={change('email')}
          />
        </Field>
        <Field label="Password">
          <PasswordInput
            value={password}
            placeholder="At least 6 characters"
            autoComplete="new-password"
            onChange={change('password')}
          />
        </Field>
        <Field label="Confirm Password">
          <PasswordInput
            value={repeated}
            placeholder="Repeat password"
            autoComplete="new-password"
            onChange={change('repeated')}
          />
        </Field>
      </SendForm>
      <Button kind="link" className="mt-4" onClick={onBack}>
        Already have an account? Sign in
      </Button>
    </SignInCard>
  );
}
