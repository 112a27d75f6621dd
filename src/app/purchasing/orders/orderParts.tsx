import type { OrderDraft } from '../../../domain/purchasing/orderForm.ts';
import { Button, cx, look } from '../../ui/index.ts';

// This file has what the parts of the order dialog share.

/** The props of a component that shows and changes some fields of the order form. */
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
