import { Component, type ReactNode } from 'react';
import { Button } from '../ui/index.ts';

/** In place of a screen that failed to draw itself. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { error?: unknown }> {
  override state: { error?: unknown } = {};

  static getDerivedStateFromError(error: unknown) {
    return { error };
  }

  override render() {
    if (!('error' in this.state)) return this.props.children;
    const { error } = this.state;
    return (
      <div role="alert" className="flex h-full min-h-80 flex-col items-center justify-center gap-3 p-6 text-center">
        <h1 className="text-lg font-semibold">Something went wrong</h1>
        <p className="max-w-md text-ink-2">
          This page hit an unexpected error — often just a new app version being deployed. Reloading usually fixes it.
        </p>
        <p className="max-w-xl font-mono text-xs wrap-anywhere text-ink-3">
          {error instanceof Error ? error.message : String(error)}
        </p>
        <Button kind="main" onClick={() => location.reload()}>
          Reload
        </Button>
      </div>
    );
  }
}
