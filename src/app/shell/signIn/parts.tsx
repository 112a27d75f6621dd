import type { ReactNode } from 'react';
import type { EndedSignIn } from '../../../domain/people.ts';
import {
  Badge,
  Button,
  type ButtonProps,
  cx,
  ErrorLine,
  Input,
  look,
  Notice,
  PasswordInput,
  useAct,
} from '../../ui/index.ts';
import { ExternalLink } from '../externalLink.tsx';
import { Logo } from '../logo.tsx';
import { PUBLISHED_PAGES } from '../publishedPages.ts';

const links = [
  ['Terms & Conditions', PUBLISHED_PAGES.terms],
  ['Privacy Policy', PUBLISHED_PAGES.privacy],
];

/** The page around a sign-in step. With `wide` there is room for a second card. */
export function SignInPage({ wide, children }: { wide?: boolean; children: ReactNode }) {
  return (
    <div className="flex min-h-dvh flex-col items-center bg-page px-4 pt-8 pb-5">
      <main className={cx('my-auto w-full', wide ? 'max-w-4xl' : 'max-w-md')}>{children}</main>
      <footer className="mt-6 flex gap-4 text-xs text-ink-3">
        {links.map(
          ([name, address]) =>
            address && (
              <ExternalLink key={name} href={address} className="hover:text-ink hover:underline">
                {name}
              </ExternalLink>
            ),
        )}
      </footer>
    </div>
  );
}

/** Warns that this phone can't store the data of the shop, and shows the address where it could. */
export function OfflineNotice() {
  const reason = globalThis.__orvekOffline?.engineError;
  if (!reason) return null;
  const [, before, address] = /^(.*?)(https:\/\/\S+)?$/s.exec(reason) ?? [];
  return (
    <Notice tone="Danger" className="mb-4">
      <p className="min-w-0 wrap-anywhere">
        Offline mode unavailable: {before}
        {address && (
          <a href={address} className="font-semibold underline">
            {address}
          </a>
        )}
      </p>
    </Notice>
  );
}

export const WHY_ENDED: Record<EndedSignIn['why'], string> = {
  newPassword: 'The password of this login was changed. Sign in with the new one, or ask your admin to set another.',
  dismissed: 'This login was disabled. If this is a mistake, ask your admin.',
  lostData: 'This phone lost its data and is downloading it again. Stay connected, wait a moment, then sign in.',
  unused: 'This browser was not used for 12 hours.',
  accountDeleted: 'The Orvek Account of this till was deleted. Sign in to another one, or create one.',
};

/** Warns about unsent changes, which wait on this phone until it is signed in to the same account again. */
export function UnsentNotice() {
  const { pending = 0 } = globalThis.__orvekOffline?.getPushState() ?? {};
  if (pending === 0) return null;
  return (
    <p className="mt-2">
      {pending === 1 ? '1 change was' : `${pending.toLocaleString('en-PH')} changes were`} not sent yet. Unsent changes
      stay on this phone and are sent when you sign in to the same account again.
    </p>
  );
}

/** The card of a sign-in step, with its purpose as a `badge`, or a `title`. */
export function SignInCard({ badge, title, children }: { badge?: string; title?: string; children: ReactNode }) {
  return (
    <section className={cx(look.card, 'p-6 phone:p-4')}>
      <div className="mb-6 flex items-start justify-between gap-3">
        <div>
          <Logo large />
          <p className="mt-1 text-sm text-ink-2">Point of Sale System</p>
        </div>
        {badge && (
          <h1 className="flex h-9 items-center">
            <Badge tone="Accent">{badge}</Badge>
          </h1>
        )}
      </div>
      {title && <h1 className="mb-4 text-lg font-semibold">{title}</h1>}
      {children}
    </section>
  );
}

/** A form with one button. An error thrown by `send` is shown above the button. */
export function SendForm({
  act,
  doing,
  kind = 'main',
  disabled,
  send,
  children,
}: {
  act: string;
  doing: string;
  kind?: ButtonProps['kind'];
  disabled?: boolean;
  send: () => Promise<void>;
  children?: ReactNode;
}) {
  const { isBusy, error, act: submit } = useAct(act);
  return (
    <form
      className="w-full space-y-4"
      onSubmit={(event) => {
        event.preventDefault();
        void submit(send);
      }}
    >
      {children}
      {error && <ErrorLine>{error}</ErrorLine>}
      <Button type="submit" kind={kind} size="large" className="w-full" disabled={disabled} busy={isBusy && doing}>
        {act}
      </Button>
    </form>
  );
}

/** Large fields, because staff sign in often and in a hurry. */
const roomy = 'h-12! text-base!';

export const RoomyInput = (props: Parameters<typeof Input>[0]) => <Input className={roomy} {...props} />;
export const RoomyPassword = (props: Parameters<typeof PasswordInput>[0]) => (
  <PasswordInput className={cx(roomy, 'pr-12')} {...props} />
);

/** Checks a new password that was typed twice. */
export function checkNewPassword(password: string, repeated: string) {
  if (password !== repeated) throw new Error('Passwords do not match.');
  if (password.length < 6) throw new Error('Password must be at least 6 characters.');
}
