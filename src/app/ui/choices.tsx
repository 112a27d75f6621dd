import type { ReactNode } from 'react';
import { Key } from './button.tsx';
import { cx, look } from './classes.ts';

/** One part of a `Segments` or `Tabs`: the text itself, or what is kept with what is shown. */
export type Part<Value extends string> = Value | FullPart<Value>;

interface FullPart<Value extends string> {
  value: Value;
  label: ReactNode;
  /** The key that does the same. */
  hint?: string;
  title?: string;
  className?: string;
}

/** Switches a mode in place. As a `period` the chosen part is filled: every figure of the page hangs on it. */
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
  /** What is chosen here, for those who don't see it. */
  label?: string;
  period?: boolean;
  className?: string;
  partClass?: string;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row in every browser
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
