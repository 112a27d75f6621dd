import { Component, type ReactNode } from 'react';
import { Button } from '../ui/index.ts';

interface Failure {
  error: unknown;
}

/**
 * In place of a screen that failed to draw itself, until another one is opened. With a title of its own it can be drawn
 * again without a reload.
 */
export class AppErrorBoundary extends Component<
  { failed?: string; path?: string; children: ReactNode },
  { failure?: Failure }
> {
  override state: { failure?: Failure } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate({ path }: { path?: string }) {
    if (path !== this.props.path && this.state.failure) this.setState({ failure: undefined });
  }

  override render() {
    const { failed, children } = this.props;
    if (!this.state.failure) return children;
    const { error } = this.state.failure;
    return (
      <div role="alert" className="flex h-full min-h-80 flex-col items-center justify-center gap-3 p-6 text-center">
        <h1 className="text-lg font-semibold">{failed ?? 'Something went wrong'}</h1>
        {!failed && (
          <p className="max-w-md text-ink-2">
            This page hit an unexpected error — often just a new app version being deployed. Reloading usually fixes it.
          </p>
        )}
        <p className="max-w-xl font-mono text-xs wrap-anywhere text-ink-3">
          {error instanceof Error ? error.message : String(error)}
        </p>
        <Button kind="main" onClick={() => (failed ? this.setState({ failure: undefined }) : location.reload())}>
          {failed ? 'Retry' : 'Reload'}
        </Button>
      </div>
    );
  }
}
