import type { ReactNode } from 'react';
import { Button } from '../../ui/index.ts';
import { Tiles } from './tiles.tsx';

/** The state of this device's program, and the buttons that look for a new version and install it. */
export function UpdatePanel({
  description,
  state,
  facts,
  checking,
  checkTitle,
  onCheck,
  install,
  line,
  children,
}: {
  description: string;
  state: [name: string, fact: string][];
  /** Between that and the buttons. */
  facts?: ReactNode;
  checking: boolean;
  checkTitle?: string;
  onCheck: () => void;
  /** Only while an update waits. */
  install?: ReactNode;
  /** What came of the last look. */
  line?: string;
  children?: ReactNode;
}) {
  return (
    <section className="space-y-4">
      <div>
        <h2 className="font-semibold">Auto-update</h2>
        <p className="mt-1 text-sm text-ink-2">{description}</p>
      </div>
      <Tiles facts={state} />
      {facts}
      <div className="flex flex-wrap gap-2">
        <Button title={checkTitle} busy={checking && 'Checking…'} onClick={onCheck}>
          Check for Updates Now
        </Button>
        {install}
      </div>
      {line && (
        <p role="status" className="text-sm wrap-anywhere">
          {line}
        </p>
      )}
      {children}
    </section>
  );
}

/** Slowly while nothing happens, so that nobody waits for the end of a check. */
export const pollEvery = (checking: boolean): number => (checking ? 2500 : 30_000);
