import { cx } from './classes.ts';

/**
 * An amount that is never cut: it fills the width that it is given, and is written smaller the longer it is.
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

/** The mean width of a sign in "₱1,234,567.89", in bold. */
const LETTER_EM = 0.6;
