import type { ReactNode } from 'react';
import { Button } from '../../ui/index.ts';
import { Tiles } from './tiles.tsx';

/** The installed version and its updates, with the buttons to check for an update and to install it. */
export function UpdatePanel({
  description,
  facts,
  deviceNames,
  checking,
  checkTitle,
  onCheck,
  install,
  result,
  children,
}: {
  description: string;
  facts: [name: string, fact: string][];
  /** Shown between the facts and the buttons. */
  deviceNames?: ReactNode;
  checking: boolean;
  checkTitle?: string;
  onCheck: () => void;
  /** The install button, if an update is ready. */
  install?: ReactNode;
  /** The result of a check or installation, in words. */
  result?: string;
  children?: ReactNode;
}) {
  return (
    <section className="space-y-4">
      <div>
        <h2 className="font-semibold">Auto-update</h2>
        <p className="mt-1 text-sm text-ink-2">{description}</p>
      </div>
      <Tiles facts={facts} />
      {deviceNames}
      <div className="flex flex-wrap gap-2">
        <Button title={checkTitle} busy={checking && 'Checking…'} onClick={onCheck}>
          Check for Updates Now
        </Button>
        {install}
      </div>
      {result && (
        <p role="status" className="text-sm wrap-anywhere">
          {result}
        </p>
      )}
      {children}
    </section>
  );
}

/** How often to read the update state, in milliseconds: quickly during a check, else slowly. */
export const updatePollMs = (checking: boolean): number => (checking ? 2500 : 30_000);
