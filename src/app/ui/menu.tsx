/*
 * Builds command menus and free-form panels on Radix, which handles focus, placement and closing.
 * Both render their content in a portal, so a scrolling or clipping parent does not cut it off,
 * and share the same look and placement. A `MenuItem` needs a `Menu` around it, because Radix
 * items read their menu's context.
 */
import { Check } from 'lucide-react';
import { DropdownMenu, Popover as Radix } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import { cx, look } from './classes.ts';

/** A menu that opens below a button: `<Menu trigger={<Button>More</Button>}><MenuItem …/></Menu>`. */
export function Menu({
  trigger,
  head,
  className,
  children,
}: {
  /**
   * Radix merges its handlers and ref into this element, so a component used here must pass both
   * on.
   */
  trigger: ReactElement;
  /** A heading above the commands. */
  head?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  // Without `modal={false}`, the rest of the page could not be scrolled or clicked while the menu
  // is open.
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content {...hanging} className={cx(look.menu, className)}>
          {head && <DropdownMenu.Label className={look.menuHead}>{head}</DropdownMenu.Label>}
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

/** A command of a menu. With `checked` it is one of several choices. */
export function MenuItem({
  checked,
  onSelect,
  ...rest
}: {
  checked?: boolean;
  onSelect: () => void;
  disabled?: boolean;
  title?: string;
  'aria-label'?: string;
  className?: string;
  children: ReactNode;
}) {
  const { children, ...props } = { ...rest, onSelect, className: cx(look.menuItem, rest.className) };
  // Only `undefined` makes a plain command: `checked={false}` still renders a choice, just without
  // the tick.
  if (checked === undefined) return <DropdownMenu.Item {...props}>{children}</DropdownMenu.Item>;
  return (
    <DropdownMenu.CheckboxItem role="menuitemradio" checked={checked} {...props}>
      {children}
      {checked && <Check className="ml-auto size-4 text-accent-strong" aria-hidden="true" />}
    </DropdownMenu.CheckboxItem>
  );
}

/** A panel that opens below a button, for anything but commands. */
export function Popover({
  trigger,
  label,
  open,
  onOpenChange,
  className,
  children,
}: {
  trigger: ReactElement;
  label: string;
  /**
   * If left out, Radix keeps the state itself; otherwise the panel follows this value, so
   * `onOpenChange` must update it.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content {...hanging} aria-label={label} className={cx(look.menu, className)}>
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

const hanging = { align: 'end', sideOffset: 6, collisionPadding: 8 } as const;
