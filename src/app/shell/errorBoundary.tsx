/*
 * Catches errors thrown while rendering the children and shows a message in their place. A caught
 * error goes into the state, which `render` turns into a small panel with a retry or into a full
 * screen. The full screen first lets `reloadWhenConnected` look at the error, and shows either
 * that it waits for the connection or a button to reload.
 */
import { Component, type ReactNode, useEffect, useState } from 'react';
import { Button } from '../ui/index.ts';
import { reloadWhenConnected } from './missedScripts.ts';

interface Failure {
  error: unknown;
}

/**
 * Shows an error in place of a screen that crashed, until `path` changes. With `failed`, the title of the message, only
 * this part is replaced, and people can retry it without reloading the page.
 */
export class AppErrorBoundary extends Component<
  { failed?: string; path?: string; children: ReactNode },
  { failure?: Failure }
> {
  override state: { failure?: Failure } = {};

  /**
   * The error is wrapped in an object, so that even a thrown `undefined` or `null` counts as a
   * failure.
   */
  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override componentDidUpdate({ path }: { path?: string }) {
    // Clears the failure only when the path has changed; otherwise the update that shows the error
    // would remove it at once.
    if (path !== this.props.path && this.state.failure) this.setState({ failure: undefined });
  }

  override render() {
    const { failed, children } = this.props;
    if (!this.state.failure) return children;
    const { error } = this.state.failure;
    if (!failed) return <FailedScreen error={error} />;
    return (
      <Panel title={failed}>
        <Reason error={error} />
        <Button kind="main" onClick={() => this.setState({ failure: undefined })}>
          Retry
        </Button>
      </Panel>
    );
  }
}

function FailedScreen({ error }: Failure) {
  const [isWaiting, setWaiting] = useState(false);
  // The callback switches the screen to waiting; until it is called, the general message is shown.
  useEffect(() => reloadWhenConnected(error, () => setWaiting(true)), [error]);
  if (isWaiting) {
    return (
      <Panel title="No connection">
        <p className="max-w-md text-ink-2">This page opens automatically when the connection is back.</p>
      </Panel>
    );
  }
  return (
    <Panel title="Something went wrong">
      <p className="max-w-md text-ink-2">
        This page hit an unexpected error — often just a new app version being deployed. Reloading usually fixes it.
      </p>
      <Reason error={error} />
      <Button kind="main" onClick={() => location.reload()}>
        Reload
      </Button>
    </Panel>
  );
}

function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div role="alert" className="flex h-full min-h-80 flex-col items-center justify-center gap-3 p-6 text-center">
      <h1 className="text-lg font-semibold">{title}</h1>
      {children}
    </div>
  );
}

/**
 * JavaScript can throw any value, so one that isn't an `Error` is shown as text.
 */
function Reason({ error }: Failure) {
  return (
    <p className="max-w-xl font-mono text-xs wrap-anywhere text-ink-3">
      {error instanceof Error ? error.message : String(error)}
    </p>
  );
}
