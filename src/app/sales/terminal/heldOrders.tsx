import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { type HeldCart, heldSinceText, itemCountText } from '../../../domain/sales/heldCarts.ts';
import { Button, ConfirmDialog, Dialog, useKeys } from '../../ui/index.ts';
import { deleteHeldCart, recallHeldCart, useHeldCarts } from './heldCarts.ts';

const steps: Record<string, number | undefined> = { ArrowDown: 1, ArrowUp: -1 };

/** Lists the held carts. The button of the selected cart has the focus, so Enter recalls this cart. */
export default function HeldOrdersModal({ onClose }: { onClose: () => void }) {
  const carts = useHeldCarts();
  const [chosen, setChosen] = useState(0);
  const [deleting, setDeleting] = useState<HeldCart>();
  const list = useRef<HTMLUListElement>(null);
  const selected = Math.min(chosen, carts.length - 1);
  useEffect(() => {
    if (!deleting) list.current?.querySelector<HTMLElement>('[aria-current] button')?.focus();
  });
  // The arrow keys work wherever the focus is.
  useKeys(!deleting, (event) => {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    setChosen(Math.max(0, Math.min(carts.length - 1, selected + step)));
  });

  return (
    <Dialog
      title={`Held Orders (${carts.length})`}
      onClose={onClose}
      onEnter={() => carts[selected] && recallHeldCart(carts[selected])}
      foot={
        <Button size="large" onClick={onClose}>
          Close
        </Button>
      }
    >
      {carts.length === 0 ? (
        <p className="text-ink-2">No held carts</p>
      ) : (
        <>
          <p className="mb-3 text-ink-2 phone:hidden">
            ↑/↓ to select · <b className="font-semibold">Enter</b> to recall
          </p>
          <ul ref={list} className="space-y-2">
            {carts.map((held, at) => (
              <li
                key={held.id}
                aria-current={at === selected ? 'true' : undefined}
                className="flex min-h-15 items-center gap-1 rounded-md border border-line py-2 pr-1.5 pl-4 aria-[current]:border-accent-strong aria-[current]:bg-selected aria-[current]:shadow-[inset_0_0_0_1px_var(--accent-strong)] phone:pl-3"
                onPointerMove={() => setChosen(at)}
              >
                <div className="min-w-0 flex-1">
                  <div className="text-base font-medium wrap-anywhere">{held.label}</div>
                  <div className="money text-sm text-ink-2">
                    {itemCountText(held)} · {heldSinceText(held)}
                  </div>
                </div>
                <Button kind={at === selected ? 'main' : 'plain'} className="ml-2" onClick={() => recallHeldCart(held)}>
                  Recall
                </Button>
                <Button
                  kind="quiet"
                  size="icon"
                  title={`Delete ${held.label}`}
                  aria-label={`Delete ${held.label}`}
                  onClick={() => setDeleting(held)}
                >
                  <X className="size-4.5" />
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
      {deleting && (
        <ConfirmDialog
          over
          title={`Delete held cart "${deleting.label}"?`}
          act="Delete"
          onConfirm={() => deleteHeldCart(deleting)}
          onClose={() => setDeleting(undefined)}
        >
          <p>{itemCountText(deleting)} will be removed permanently.</p>
          <p className="mt-3">This cannot be undone.</p>
        </ConfirmDialog>
      )}
    </Dialog>
  );
}
