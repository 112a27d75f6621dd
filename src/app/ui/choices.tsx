import { Tabs as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { Key } from './button.tsx';
import { useChosenInView } from './chosenInView.ts';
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

/**
 * Changes what a page shows: `children` belong to the chosen tab. With a `head` above them they stay while the page
 * scrolls, on wide screens together with it.
 */
export function Tabs<Value extends string>({
  tabs,
  chosen,
  onChange,
  label,
  head,
  notice,
  className,
  children,
}: {
  tabs: readonly Part<Value>[];
  chosen: Value;
  onChange: (chosen: Value) => void;
  label?: string;
  head?: ReactNode;
  /** Stays in sight below them. */
  notice?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  const parts = tabs.map(spelledOut);
  const row = useChosenInView(chosen);
  const list = (
    <Radix.List ref={row} aria-label={label} className={cx(look.tabs, !!head && look.tabsStay)}>
      {parts.map((part) => (
        <Radix.Trigger
          key={part.value}
          value={part.value}
          title={part.title}
          className={cx(look.tab, part.className)}
          // By itself it takes the focus by script, and the browser would draw the ring after each click.
          onMouseDownCapture={(event) => event.stopPropagation()}
          onClick={() => part.value !== chosen && onChange(part.value)}
        >
          {part.label}
        </Radix.Trigger>
      ))}
    </Radix.List>
  );
  return (
    <Radix.Root
      value={chosen}
      onValueChange={(value) => {
        const part = parts.find((each) => each.value === value);
        if (part) onChange(part.value);
      }}
      className={className}
    >
      {head ? (
        <div className={look.tabsHead}>
          {head}
          {list}
          {notice && <div className={look.tabsNotice}>{notice}</div>}
        </div>
      ) : (
        list
      )}
      <Radix.Content value={chosen} tabIndex={-1}>
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}

function spelledOut<Value extends string>(part: Part<Value>): FullPart<Value> {
  return typeof part === 'string' ? { value: part, label: part } : part;
}
