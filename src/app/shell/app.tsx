import { QueryClientProvider } from '@tanstack/react-query';
import { Suspense, useLayoutEffect } from 'react';
import { Route, Switch, useLocation } from 'wouter';
import { type Screen, screens } from '../screens.ts';
import { BarcodeScannerOverlay, Toasts, useIsMobileApp } from '../ui/index.ts';
import { useAuth, useIdleLogout } from './auth.ts';
import { AppErrorBoundary } from './errorBoundary.tsx';
import { AppLayout } from './frame.tsx';
import { queryClient } from './queries.ts';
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
