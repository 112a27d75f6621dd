import type { ReactNode } from 'react';
import { Button } from '../../ui/index.ts';
import { Tiles } from './tiles.tsx';

/** The version state of this device, with the buttons to check for an update and to install it. */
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
  /** Shown between the state and the buttons. */
  facts?: ReactNode;
  checking: boolean;
  checkTitle?: string;
  onCheck: () => void;
  /** The install button, if an update is ready. */
  install?: ReactNode;
  /** The result of the last check. */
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

/** How often to read the update state, in milliseconds: quickly during a check, else slowly. */
export const pollEvery = (checking: boolean): number => (checking ? 2500 : 30_000);
