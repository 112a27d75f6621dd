import type { KeyboardEvent } from 'react';
import { isConfirming } from './keys.ts';
import { markAll } from './typedOver.ts';

/**
 * Attributes for the number fields in a column. Enter moves to the next one, because a number pad has no Tab key. In
 * the last one it selects the number, so that the next one replaces it there, too.
 *
 *     <NumberField {...inColumn('received')} value={…} onChange={…} />
 */
export const inColumn = (name: string) => ({
  'data-column': name,
  enterKeyHint: 'next' as const,
  onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (!isConfirming(event.nativeEvent)) return;
    // The dialog around the table must not take this Enter as a confirmation.
    event.preventDefault();
    const column = [...document.querySelectorAll<HTMLElement>(`[data-column="${name}"]:enabled`)];
    const next = column[column.indexOf(event.currentTarget) + 1];
    if (next) next.focus();
    else markAll(event.currentTarget);
  },
});
