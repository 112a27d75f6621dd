import type { ReactNode } from 'react';
import { Key } from './button.tsx';
import { cx, look } from './classes.ts';

/** One part of `Segments` or `Tabs`: a text, or a value with its label. */
export type Part<Value extends string> = Value | FullPart<Value>;

interface FullPart<Value extends string> {
  value: Value;
  label: ReactNode;
  /** The keyboard shortcut, shown beside the label. */
  hint?: string;
  title?: string;
  className?: string;
}

/**
 * A row of buttons of which one is chosen. With `period` the chosen one is filled with colour, because the figures of
 * the page depend on it.
 */
export function Segments<Value extends string>({
  options,
  chosen,
  onChange,
  label,
  period,
  className,
  partClass,
}: {
  options: readonly Part<Value>[];
  chosen: Value;
  onChange: (chosen: Value) => void;
  /** The name of the choice for screen readers. */
  label?: string;
  period?: boolean;
  className?: string;
  partClass?: string;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own layout
    <div role="group" aria-label={label} className={cx(look.segments, className)}>
      {options.map(spelledOut).map((part) => (
        <button
          key={part.value}
          type="button"
          title={part.title}
          aria-pressed={part.value === chosen}
          onClick={() => onChange(part.value)}
          className={cx(look.segment, period && look.period, partClass, part.className)}
        >
          {part.label} {part.hint && <Key>{part.hint}</Key>}
        </button>
      ))}
    </div>
  );
}

export function spelledOut<Value extends string>(part: Part<Value>): FullPart<Value> {
  return typeof part === 'string' ? { value: part, label: part } : part;
}
