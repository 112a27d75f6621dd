import type { OrderDraft } from '../../../domain/purchasing/orderForm.ts';
import { Button, cx, look } from '../../ui/index.ts';

// What the parts of the order dialog share.

/** Part of the form that changes some of its fields. */
export interface OrderPartProps {
  draft: OrderDraft;
  change: (changes: Partial<OrderDraft>) => void;
}

/** Removes a row from a list in the order form. */
export function RemoveButton({ title, onClick }: { title: string; onClick: () => void }) {
  return (
    <Button
      kind="quiet"
      size="small"
      title={title}
      aria-label={title}
      className={cx(look.rowDelete, 'w-8! px-0! phone:w-10!')}
      onClick={onClick}
    >
      ×
    </Button>
  );
}
