import { cx } from './classes.ts';

/**
 * An amount that is never cut off. It fills the available width, and a longer one gets smaller letters.
 *
 *     <Amount className="text-3xl font-semibold">{formatMoney(change)}</Amount>
 */
export function Amount({ className, children }: { className?: string; children: string }) {
  return (
    <span className={cx('@container money block min-w-0 flex-1 text-right', className)}>
      <span className="block" style={{ fontSize: `min(1em, ${(100 / (children.length * LETTER_EM)).toFixed(2)}cqi)` }}>
        {children}
      </span>
    </span>
  );
}

/** The average width of a character in a bold "₱1,234,567.89". */
const LETTER_EM = 0.6;
