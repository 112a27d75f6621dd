/*
 * Lets the user pick between a list and a grid for the sell screen. The choice lives in
 * `useSellViewMode` and not in the settings draft, which is why the card takes no `form` and a tap
 * calls `setMode` without waiting for "Save Settings".
 */
import { type SellViewMode, useSellViewMode } from '../../sales/terminal/viewMode.ts';
import { cx, FormCard, look } from '../../ui/index.ts';

/** Switches the layout of the till on this device, at once. */
export function SellScreenLayout() {
  const { mode, setMode } = useSellViewMode();
  // One button is made per entry of `layouts`. The chosen one is marked twice: `aria-pressed`
  // tells screen readers, and the tick before the name shows it without relying on colour.
  return (
    <FormCard
      name="Sell Screen Layout"
      help="How products are found and added to the cart on the Sell screen. Applies to this device only — set it separately on each till."
    >
      <div className="grid grid-cols-2 gap-4 phone:grid-cols-1">
        {layouts.map(({ value, name, about }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === mode}
            className={cx(look.choice, 'flex flex-col rounded-md p-3.5 text-left')}
            onClick={() => setMode(value)}
          >
            <span className="font-semibold">{value === mode ? `✓ ${name}` : name}</span>
            <span className="mt-1 text-sm text-ink-2">{about}</span>
          </button>
        ))}
      </div>
    </FormCard>
  );
}

/**
 * Cards appear in this order, and `value` also serves as the React key, so it must be unique. The
 * list may stand below the component because it is read only when rendering.
 */
const layouts: { value: SellViewMode; name: string; about: string }[] = [
  {
    value: 'list',
    name: 'List',
    about: 'Search or scan to add — fast and keyboard-driven. Best for a large catalog where typing beats scrolling.',
  },
  {
    value: 'grid',
    name: 'Grid',
    about:
      'Tap a product photo to add it. Best for a smaller, visually distinct catalog — food, drinks, clothes, accessories. Add photos to products in Inventory.',
  },
];
