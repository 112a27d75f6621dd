import { Notice, Text } from '../ui/index.ts';

/** Over a page whose actions wait, because another user's register is open on this device. */
export function ViewOnlyNotice({ lockedBy }: { lockedBy: string | null }) {
  if (!lockedBy) return null;
  return (
    <Notice tone="Amber">
      <b className="mr-1 font-semibold">
        <Text>👁 VIEW-ONLY MODE</Text>
      </b>{' '}
      {lockedBy} has the register open on this terminal. You can view, but only they can ring sales / take remittance /
      record credit until they close the register.
    </Notice>
  );
}
