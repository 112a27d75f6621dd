/** What can be pressed or typed into within a row. */
export const rowControls = 'button, a, input, select, textarea';

export function controlsOf(row: Element): HTMLElement[] {
  return [...row.querySelectorAll<HTMLElement>(rowControls)];
}

/**
 * Remembers what has the focus; the answer gives it back. Was it in a row of a `Table` that is gone by then, the
 * same control of the row in its place has it: who deletes one product after the other stays where they are.
 */
export function holdFocus(element: HTMLElement | null): () => void {
  const row = element?.closest<HTMLElement>('[data-index]');
  const rows = row?.parentElement;
  const control = row && element ? controlsOf(row).indexOf(element) : -1;
  return () => {
    if (element?.isConnected) return element.focus();
    const last = Number(rows?.dataset.count) - 1;
    const next = rows?.querySelector<HTMLElement>(`[data-index="${Math.min(Number(row?.dataset.index), last)}"]`);
    if (next) (controlsOf(next)[control] ?? next).focus();
  };
}
