import { Field } from '../../ui/index.ts';
import { RoomyInput, RoomyPassword } from './parts.tsx';

export const noCredentials = { email: '', password: '' };
export type Credentials = typeof noCredentials;
export const noBusiness = { fullName: '', businessName: '', email: '', password: '', repeated: '' };

/** The fields for the email and password of the business account. */
export function AccountFields({
  credentials,
  onChange,
}: {
  credentials: Credentials;
  onChange: (credentials: Credentials) => void;
}) {
  return (
    <>
      <Field label="Email Address">
        <RoomyInput
          type="email"
          value={credentials.email}
          placeholder="you@example.com"
          autoComplete="email"
          autoFocus
          onChange={(email) => onChange({ ...credentials, email })}
        />
      </Field>
      <Field label="Password">
        <RoomyPassword
          value={credentials.password}
          placeholder="Your Orvek password"
          autoComplete="current-password"
          onChange={(password) => onChange({ ...credentials, password })}
        />
      </Field>
    </>
  );
}

export function requireCredentials({ email, password }: Credentials) {
  if (!email || !password) throw new Error('Enter your email and password');
}
