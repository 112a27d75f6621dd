import type { Customer } from '../../domain/customers/customers.ts';
import { intoSight, Notice } from '../ui/index.ts';

/**
 * Says whose phone number somebody has typed for a new customer, and what to do. When the notice appears, it scrolls into
 * view with the button below it.
 */
export function KnownPhone({ owners, advice }: { owners: readonly Customer[]; advice: string }) {
  if (owners.length === 0) return null;
  return (
    <Notice ref={intoSight} tone="Amber" role="status" className="scroll-mb-16">
      {`This phone number belongs to ${owners.map(({ name }) => name).join(', ')}. ${advice}`}
    </Notice>
  );
}
