import { useState } from 'react';
import { Button, ErrorLine, Field } from '../../ui/index.ts';
import { sendAccountRequest } from '../account.ts';
import { checkNewPassword, RoomyPassword, SendForm, SignInCard, SignInPage } from './parts.tsx';

/** The page behind the link in the password reset email. */
export default function ResetPasswordPage() {
  const [token] = useState(() => new URLSearchParams(location.search).get('token'));
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [done, setDone] = useState(false);
  const goToSignIn = () => location.assign('/');

  async function setNewPassword() {
    checkNewPassword(password, repeated);
    await sendAccountRequest('reset-password', { token, newPassword: password }, 'Failed to reset password.');
    setDone(true);
  }

  if (done) {
    return (
      <SignInPage>
        <SignInCard title="Password updated">
          <p className="mb-5 text-ink-2">
            Your password has been reset. You can now sign in with your new password. Every till asks for it once.
            Phones stay signed in. If you lost a phone, remove it under Settings → Devices.
          </p>
          <Button kind="main" size="large" className="w-full" onClick={goToSignIn}>
            Go to Sign In
          </Button>
        </SignInCard>
      </SignInPage>
    );
  }
  const field = { disabled: !token, required: true, autoComplete: 'new-password' };
  return (
    <SignInPage>
      <SignInCard title="Set a new password">
        <SendForm act="Set Password" doing="Saving…" disabled={!token} send={setNewPassword}>
          <Field label="New Password">
            <RoomyPassword value={password} placeholder="At least 6 characters" onChange={setPassword} {...field} />
          </Field>
          <Field label="Confirm Password">
            <RoomyPassword value={repeated} placeholder="Repeat password" onChange={setRepeated} {...field} />
          </Field>
          {!token && <ErrorLine>This reset link is missing its token. Please use the link from your email.</ErrorLine>}
        </SendForm>
        <Button kind="link" className="mt-4" onClick={goToSignIn}>
          Back to Sign In
        </Button>
      </SignInCard>
    </SignInPage>
  );
}
