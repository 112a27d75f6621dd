import { QueryClientProvider } from '@tanstack/react-query';
import { Suspense, useEffect, useLayoutEffect, useRef } from 'react';
import { Route, Switch, useLocation } from 'wouter';
import { CLOCK_TOLERANCE_MS } from '../../domain/dates.ts';
import { type Screen, screens } from '../screens.ts';
import { BarcodeScannerOverlay, Toasts, useIsMobileApp, useToday } from '../ui/index.ts';
import { useAuth, useIdleLogout } from './auth.ts';
import { AppErrorBoundary } from './errorBoundary.tsx';
import { AppLayout } from './frame.tsx';
import { queryClient, refreshEverything } from './queries.ts';
import { ScreenName } from './screenName.tsx';
import { LoginScreen } from './signIn/loginScreen.tsx';

export function App() {
  const isPhone = useIsMobileApp();
  useLayoutEffect(() => {
    document.documentElement.classList.toggle('mobile-app', isPhone);
  }, [isPhone]);
  return (
    <QueryClientProvider client={queryClient}>
      <AppErrorBoundary>
        <Suspense fallback={<LoadingPanel />}>
          <Switch>
            {routes((screen) => !!screen.open)}
            <Route>
              <SignedInApp />
            </Route>
          </Switch>
        </Suspense>
      </AppErrorBoundary>
      <BarcodeScannerOverlay />
      <Toasts />
    </QueryClientProvider>
  );
}

function SignedInApp() {
  const { user, isLoading } = useAuth();
  const [path] = useLocation();
  useIdleLogout();
  useNewDay();
  if (isLoading) return <LoadingPanel />;
  if (!user) return <LoginScreen />;
  return (
    <AppLayout>
      <AppErrorBoundary path={path}>
        <Suspense fallback={<LoadingPanel />}>
          <Switch>
            {routes((screen) => !screen.open)}
            <Route>
              <p className="py-16 text-center text-ink-2">Page not found</p>
            </Route>
          </Switch>
        </Suspense>
      </AppErrorBoundary>
    </AppLayout>
  );
}

/**
 * On a new day, refreshes all data, because many screens show what is due today. The changed day also renders the open
 * screen again, except for its memoised parts.
 */
function useNewDay() {
  const today = useToday();
  const shownDay = useRef(today);
  useEffect(() => {
    if (shownDay.current === today) return;
    shownDay.current = today;
    void refreshEverything();
    // Refresh again later, because the server's clock may be behind and still answer for yesterday.
    const timer = setTimeout(refreshEverything, CLOCK_TOLERANCE_MS);
    return () => clearTimeout(timer);
  }, [today]);
}

function routes(wanted: (screen: Screen) => boolean) {
  return screens.filter(wanted).flatMap(({ path, screen: Shown, label }) =>
    Shown ? (
      <Route key={path} path={path}>
        <ScreenName label={label} />
        <Shown />
      </Route>
    ) : (
      []
    ),
  );
}

function LoadingPanel() {
  return <p className="late py-16 text-center text-ink-2">Loading…</p>;
}
