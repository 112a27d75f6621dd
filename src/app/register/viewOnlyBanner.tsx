import { Button, Notice, Text } from '../ui/index.ts';

/** Heads a page whose actions wait, because another user's register is open on this device. */
export function ViewOnlyBanner({ lockedBy, onTakeOver }: { lockedBy: string | null; onTakeOver?: () => void }) {
  if (!lockedBy) return null;
  return (
    <Notice tone="Amber" className="items-center! gap-4! phone:flex-col phone:items-stretch! phone:gap-2!">
      <p className="min-w-0 flex-1">
        <b className="mr-1 font-semibold">
          <Text>👁 VIEW-ONLY MODE</Text>
        </b>{' '}
        {lockedBy} has the register open on this terminal. You can view, but only they can ring sales / take remittance
        / record credit until they close the register.
      </p>
      {onTakeOver && (
        <Button title={`Open the take-over close flow for ${lockedBy}'s register.`} onClick={onTakeOver}>
          Take Over Terminal
        </Button>
      )}
    </Notice>
  );
}
