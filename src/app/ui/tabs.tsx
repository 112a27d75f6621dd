import { Tabs as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { type Part, spelledOut } from './choices.tsx';
import { useChosenInView } from './chosenInView.ts';
import { cx, look } from './classes.ts';
import { intoSight } from './motion.ts';

/**
 * Tabs that switch the contents of a page. `children` are the contents of the chosen tab. If there is a `head` above
 * the tabs, phones and wide windows keep the tabs in view while the page scrolls. Wide windows keep the head in view,
 * too.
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
  /** A message below the tabs, which stays in view with them. It needs a `head`. */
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
          // The library would focus the tab by script, and some clicks would then show a focus ring.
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
          {notice && (
            <div ref={intoSight} className={look.tabsNotice}>
              {notice}
            </div>
          )}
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
