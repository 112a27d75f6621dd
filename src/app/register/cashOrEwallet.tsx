import { cx, EmojiText, look } from '../ui/index.ts';

export type Side = 'cash' | 'ewallet';

/** Two large buttons to choose between cash and e-wallet. */
export function CashOrEwallet({
  chosen,
  onChange,
  label,
  obstacle,
}: {
  chosen: Side;
  onChange: (side: Side) => void;
  label?: string;
  /** The reason why the e-wallet can't be chosen. */
  obstacle?: string;
}) {
  return (
    <fieldset>
      {label && <legend className={look.label}>{label}</legend>}
      <div className="grid grid-cols-2 gap-2">
        {(['cash', 'ewallet'] as const).map((side) => (
          <button
            key={side}
            type="button"
            aria-pressed={side === chosen}
            disabled={side === 'ewallet' && !!obstacle}
            title={side === 'ewallet' ? obstacle : undefined}
            className={cx(look.button, look.buttonMedium, look.choice)}
            onClick={() => onChange(side)}
          >
            <EmojiText>{side === 'cash' ? '💵 Cash' : '📱 E-Wallet'}</EmojiText>
          </button>
        ))}
      </div>
    </fieldset>
  );
}
