import { lazy, useState } from 'react';
import { fetchUntilThere } from '../shell/missedScripts.ts';
import { LoadedOnOpen } from '../shell/notThereYet.tsx';
import { Button, EmojiText, Notice } from '../ui/index.ts';
import { useRegisterGate } from './gate.ts';

const TakeoverCloseDialog = lazy(() => fetchUntilThere(() => import('./close/takeoverDialog.tsx')));

/**
 * The banner of a page on which no money can be recorded now, because somebody else's register is open on this device.
 */
export function ViewOnlyBanner() {
  const { lockedBy } = useRegisterGate();
  if (!lockedBy) return null;
  return (
    <Notice tone="Amber" className="items-center! gap-4! phone:flex-col phone:items-stretch! phone:gap-2!">
      <p className="min-w-0 flex-1">
        <b className="mr-1 font-semibold">
          <EmojiText>👁 VIEW-ONLY MODE</EmojiText>
        </b>{' '}
        {lockedBy} has the register open on this terminal. You can view, but only they can ring sales / take remittance
        / record credit until they close the register.
      </p>
      <TakeOverTerminal />
    </Notice>
  );
}

/** The button that closes the register which somebody else has left open on this device. */
export function TakeOverTerminal({ className }: { className?: string }) {
  const { lockedBy, lockedFundId } = useRegisterGate();
  const [fundId, setFundId] = useState<number>();
  const close = () => setFundId(undefined);
  if (!lockedBy || lockedFundId === null) return null;
  return (
    <>
      <Button
        className={className}
        title={`Open the take-over close flow for ${lockedBy}'s register.`}
        onClick={() => setFundId(lockedFundId)}
      >
        Take Over Terminal
      </Button>
      {fundId !== undefined && (
        <LoadedOnOpen onClose={close}>
          <TakeoverCloseDialog fundId={fundId} onClose={close} onSuccess={close} />
        </LoadedOnOpen>
      )}
    </>
  );
}
