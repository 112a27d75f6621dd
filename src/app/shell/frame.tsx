import { Menu as MenuIcon, Smartphone, X } from 'lucide-react';
import { Fragment, lazy, type ReactNode, Suspense, useEffect, useRef, useState } from 'react';
import { Link, useLocation } from 'wouter';
import { shopFormat } from '../../domain/dates.ts';
import { maySell } from '../../domain/people.ts';
import { useShortBarcodeScans } from '../catalog/api.ts';
import { useRegisterGate } from '../register/gate.ts';
import type { Screen } from '../screens.ts';
import { useSettings } from '../store/api.ts';
import {
  cx,
  look,
  PLATFORM_THEMES,
  preloadEmojiFont,
  useChosenInView,
  useIsMobileApp,
  useModalShortcuts,
  useNow,
  useTheme,
} from '../ui/index.ts';
import { useAccount } from './account.ts';
import { useAuth } from './auth.ts';
import { ConnectionPill } from './connectionPill.tsx';
import { FloatingScanButton } from './floatingScan.tsx';
import { Logo } from './logo.tsx';
import { useMenu } from './menu.ts';
import { fetchUntilThere } from './missedScripts.ts';
import { NewVersionPill } from './newVersion.tsx';
import { NotificationBell } from './notifications.tsx';
import { PriceCheckShortcut } from './priceCheck.tsx';
import { useScheduleLock } from './scheduleLock.ts';
import { ThemePicker } from './themePicker.tsx';
import { TopButton } from './topButton.tsx';
import { UserMenu } from './userMenu.tsx';

// Only some people or devices need these. Loading them later makes the first visit faster.
const WelcomeTour = lazy(() => fetchUntilThere(() => import('./tours/welcomeTour.tsx')));
const DesktopSync = lazy(() => fetchUntilThere(() => import('./desktopSync/desktopSync.tsx')));
const OfflineBackfillPill = lazy(() => fetchUntilThere(() => import('./offlineBackfillPill.tsx')));
const MobileNativePickerSheet = lazy(() => fetchUntilThere(() => import('../ui/nativePickerSheet.tsx')));
const VerifyEmailPill = lazy(() => fetchUntilThere(() => import('./verifyEmail.tsx')));

/** The frame of the application: the top bar with the menu, and the screen below it. */
export function AppLayout({ children }: { children: ReactNode }) {
  const { user } = useAuth();
  const account = useAccount();
  const isPhone = useIsMobileApp();
  const menu = useMenu();
  const [path] = useLocation();
  const menuRow = useChosenInView(path);
  const [theme, setTheme] = useTheme(path);
  const themes = { theme, onChange: setTheme, themes: path === '/platform' ? PLATFORM_THEMES : undefined };
  useScheduleLock();
  // Load the settings early, because they have the currency symbol.
  useSettings();
  useShortBarcodeScans();
  useEffect(preloadEmojiFont, []);

  return (
    <div className="flex h-dvh flex-col overflow-hidden">
      <header
        className={cx(
          // Align the bar with wide pages. The till uses the whole window.
          path !== '/' && 'wide:px-[max(1rem,calc(50vw-49rem))]',
          'relative z-30 flex shrink-0 flex-wrap items-center gap-x-3 border-b border-line bg-surface px-4 py-1 phone:min-h-[calc(3.5rem+env(safe-area-inset-top))] phone:pt-[env(safe-area-inset-top)] phone:pb-0 phone:flex-nowrap phone:gap-x-1 phone:px-2',
        )}
      >
        {isPhone && <Drawer menu={menu} path={path} />}
        <Logo />
        {isPhone ? (
          <div className="register-shortcuts mr-auto ml-1 flex gap-1">
            {user && maySell(user) && <RegisterShortcuts />}
          </div>
        ) : (
          <>
            <nav
              ref={menuRow}
              className={cx('scroll-fading -mx-1 flex min-w-0 flex-1 items-center', menuLine(menu.length), lowMenu)}
              // Scroll the menu sideways with the wheel, because most mice can't do that themselves.
              onWheel={({ deltaY, currentTarget }) => currentTarget.scrollBy(deltaY, 0)}
            >
              {menu.map(({ path: to, label, startsGroup }) => (
                <Fragment key={to}>
                  {/* A full row has no room for the groups. */}
                  {startsGroup && isLong(menu) && <span className="w-6 max-three:hidden" />}
                  <Link
                    href={to}
                    aria-current={to === path ? 'page' : undefined}
                    className="relative inline-flex h-11 shrink-0 items-center rounded-md px-1.75 text-sm font-medium whitespace-nowrap text-ink-2 -outline-offset-2 hover:text-ink aria-[current]:font-semibold aria-[current]:text-ink aria-[current]:after:absolute aria-[current]:after:inset-x-1.75 aria-[current]:after:bottom-1 aria-[current]:after:h-0.5 aria-[current]:after:rounded-full aria-[current]:after:bg-accent-strong max-[72rem]:h-9 max-[72rem]:px-1.25 max-[72rem]:aria-[current]:after:inset-x-1.25"
                  >
                    {label}
                  </Link>
                </Fragment>
              ))}
            </nav>
            <TopbarClock />
          </>
        )}
        <Suspense>
          {globalThis.orvekDesktop?.mode === 'offline' && <DesktopSync />}
          {globalThis.__orvekOffline && <OfflineBackfillPill />}
        </Suspense>
        <ConnectionPill />
        <NewVersionPill />
        <Suspense>{account?.emailVerified === false && <VerifyEmailPill me={account} />}</Suspense>
        <div className="flex items-center gap-0.5">
          {!isPhone && <NotificationBell />}
          {!isPhone && <ThemePicker {...themes} />}
          {user && <UserMenu user={user} phoneThemes={isPhone ? themes : undefined} />}
        </div>
      </header>
      <main className="isolate min-h-0 flex-1">{children}</main>
      <Suspense>{isPhone && <MobileNativePickerSheet />}</Suspense>
      <FloatingScanButton />
      <PriceCheckShortcut path={path} />
      {account && !account.hasSeenWelcome && (
        <Suspense>
          <WelcomeTour me={account} />
        </Suspense>
      )}
    </div>
  );
}

/**
 * The class that moves the menu to its own line when the window is too narrow. What does not fit there can be scrolled.
 */
function menuLine(entries: number) {
  if (entries > 11) return 'max-[101rem]:own-line';
  return entries > 9 ? 'max-[84rem]:own-line' : 'max-[74rem]:own-line';
}

/** Keeps the menu on the first line in a low window. */
const lowMenu = 'low:order-none! low:flex-1!';

/** Whether the menu needs gaps between its groups. */
const isLong = (menu: Screen[]) => menu.length > 11;

/** The menu of the phone, with the button that opens it. */
function Drawer({ menu, path }: { menu: Screen[]; path: string }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  function close() {
    setOpen(false);
    button.current?.focus();
  }
  useModalShortcuts(open, { onEscape: close });
  return (
    <>
      <TopButton
        ref={button}
        title="Menu"
        aria-label={open ? 'Close menu' : 'Open menu'}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {open ? <X className="size-5.5" /> : <MenuIcon className="size-5.5" />}
      </TopButton>
      {open && (
        <div className="fixed inset-0 top-[calc(3.5rem+env(safe-area-inset-top))] z-40 animate-fade">
          <button
            type="button"
            tabIndex={-1}
            aria-label="Close"
            className="absolute inset-0 bg-scrim"
            onClick={close}
          />
          <nav className="keep-clear relative h-full w-72 overflow-y-auto bg-surface p-2 pl-[max(0.5rem,env(safe-area-inset-left))] shadow-floating">
            {menu.map(
              ({ path: to, label, icon: Icon, startsGroup }) =>
                Icon && (
                  <Link
                    key={to}
                    href={to}
                    aria-current={to === path ? 'page' : undefined}
                    className={cx(look.menuItem, startsGroup && isLong(menu) && 'mt-3')}
                    onClick={close}
                  >
                    <Icon className="size-5" /> {label}
                  </Link>
                ),
            )}
          </nav>
        </div>
      )}
    </>
  );
}

function TopbarClock() {
  const now = useNow(1000);
  return (
    <div className="money ml-auto text-right text-xs leading-4 text-ink-3 low:hidden">
      <div className="font-semibold text-ink-2">{clockTime.format(now)}</div>
      <div>{clockDay.format(now)}</div>
    </div>
  );
}

const clockTime = shopFormat('en-PH', { hour: '2-digit', minute: '2-digit', second: '2-digit' });
const clockDay = shopFormat('en-PH', {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  year: 'numeric',
});

declare global {
  /** Actions of the till for buttons in the phone's frame, available while the till is open. */
  var __orvekTopbarActions: Record<TillAction | 'triggerScan', () => void> | undefined;
}

type TillAction = 'openRegister' | 'openPayInOut' | 'openPrepaidLoad';

function RegisterShortcuts() {
  const isOpen = useRegisterGate().deviceActiveFund !== null;
  const [, navigate] = useLocation();
  /** Starts an action of the till. On other screens it only opens the till. */
  function start(action: TillAction) {
    const till = globalThis.__orvekTopbarActions;
    if (till) till[action]();
    else navigate('/');
  }
  return (
    <>
      <TopButton
        title={isOpen ? 'Register Open — tap to close' : 'Open Register'}
        className={cx('text-base', isOpen && 'text-good!')}
        onClick={() => start('openRegister')}
      >
        {isOpen ? '●' : '○'}
      </TopButton>
      <TopButton title="Pay In / Out" className="text-lg" onClick={() => start('openPayInOut')}>
        ±
      </TopButton>
      <TopButton title="Prepaid Load" onClick={() => start('openPrepaidLoad')}>
        <Smartphone className="size-5" />
      </TopButton>
    </>
  );
}
