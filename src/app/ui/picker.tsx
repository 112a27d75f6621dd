import { Check, Search, X } from 'lucide-react';
import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useDeferredValue,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { findChoices, indexChoices } from '../../domain/choices.ts';
import { cx, look } from './classes.ts';
import { useCombobox } from './combobox.tsx';
import { Input } from './fields.tsx';
import { isEndOfBarcodeScan, refuseUnknownCode } from './scans.ts';
import { ignoreSecondClick } from './secondClick.ts';

/** An entry of the list, such as a person or a product. */
export interface Choice {
  key: number | string;
  name: string;
  /** A text beside the name, such as a phone number. The search finds it, too. */
  note?: string;
  /** The colour of the note. */
  noteTone?: string;
  /** A figure at the right that helps to choose, such as a balance. */
  figure?: string;
  /** The colour of the figure. */
  figureTone?: string;
  /** Barcodes. A scan chooses the entry that has it. */
  codes?: readonly string[];
  /** A part of a barcode finds the entry, too. */
  findsPartOfCode?: boolean;
}

interface PickerProps<Item> {
  label: string;
  placeholder?: string;
  /** All entries; undefined while they load. */
  items: readonly Item[] | undefined;
  /** Describes an entry. A new function builds the search index again, so don't make one in each render. */
  choice: (item: Item) => Choice;
  /** The text for an empty list. */
  none?: string;
  className?: string;
  autoFocus?: boolean;
  /** Tab chooses the highlighted entry after typing. Only for choices that are easy to correct. */
  picksOnTab?: boolean;
  /** Escape closes the dialog around the list, not only the list. For a list that opens automatically. */
  dialogTakesEscape?: boolean;
  /** After typing, Enter goes to the dialog, unless an arrow key has highlighted a row. */
  dialogTakesEnter?: boolean;
}

/**
 * Chooses one entry of a long list. The list opens below the field, and typing narrows it.
 *
 *     <Picker label="Customer" items={customers} choice={customerChoice} chosen={customer} onPick={setCustomer} />
 *     const customerChoice = ({ id, name, phone }: Customer): Choice => ({ key: id, name, note: phone });
 */
export function Picker<Item>({
  chosen,
  onPick,
  onSearch,
  onEscape,
  searchFor,
  isListed,
  items,
  choice,
  placeholder,
  className,
  ...rest
}: PickerProps<Item> & {
  chosen: Item | undefined;
  /** Called with undefined when the choice is cleared. */
  onPick: (item: Item | undefined) => void;
  onSearch?: (text: string) => void;
  /** Keeps showing the chosen entry when the field gets the focus. The list then opens with a key or a click. */
  showsPicked?: boolean;
  /** Opens the list with this text, as if somebody had typed it. */
  searchFor?: string;
  /** For a picker that adds to a list: tells whether an entry is on that list already. */
  isListed?: (item: Item) => boolean;
  /**
   * Hides a picker that is shown only while somebody chooses. Called for Escape, and for an Enter that keeps the
   * choice.
   */
  onEscape?: () => void;
  /** A mark after the name, such as "+1" for a product that is on the list already. */
  markRow?: (item: Item) => ReactNode;
  /** A form that creates an entry that does not exist yet, and passes it to `take`. Enter moves the focus there. */
  addNew?: AddNew<Item>;
}) {
  const [typed, setTyped] = useState(searchFor);
  const [open, setOpen] = useState(!!searchFor);
  const name = chosen === undefined ? '' : choice(chosen).name;
  return (
    <div className={cx('relative', name && '[&_input]:pr-10 phone:[&_input]:pr-12', className)}>
      <PickList
        {...rest}
        isDropdown
        items={items}
        choice={choice}
        open={open}
        // While the list is open, the field is empty for the next word or scan, and shows the chosen name as its
        // placeholder.
        typed={typed ?? (open ? '' : name)}
        placeholder={name && open ? name : placeholder}
        searched={typed ?? ''}
        onType={(text) => {
          setTyped(text);
          setOpen(true);
          onSearch?.(text);
        }}
        onOpen={(open) => {
          setOpen(open);
          if (!open) onEscape?.();
        }}
        onLeave={() => {
          setOpen(false);
          setTyped(undefined);
        }}
        isPicked={isListed ?? ((item) => chosen !== undefined && choice(item).key === choice(chosen).key)}
        pickedSign={isListed && '+1'}
        onTake={(item) => {
          onPick(item);
          setTyped(undefined);
          setOpen(false);
        }}
      />
      {name && (
        <button
          type="button"
          title="Clear"
          aria-label={`Clear ${name}`}
          className={cx(look.button, look.quiet, 'absolute top-1 right-1 size-8 phone:size-10')}
          onClick={() => onPick(undefined)}
        >
          <X className="size-4" aria-hidden="true" />
        </button>
      )}
    </div>
  );
}

/**
 * Chooses several entries of a long list. The chosen ones are shown as chips above it, in the order in which they were
 * chosen.
 *
 *     <PickMany label="Products" items={products} picked={bundle} onChange={setBundle} choice={…} />
 */
export function PickMany<Item>({
  picked,
  onChange,
  choice,
  mark,
  className,
  ...rest
}: PickerProps<Item> & {
  picked: readonly Item[];
  onChange: (picked: Item[]) => void;
  /** A mark before the name of a chip, such as the ★ of a bundle's first product. */
  mark?: (item: Item, at: number) => ReactNode;
}) {
  const [typed, setTyped] = useState('');
  const keys = new Set(picked.map((item) => choice(item).key));
  const without = (key: Choice['key']) => picked.filter((item) => choice(item).key !== key);
  return (
    <div className={className}>
      <PickList
        {...rest}
        open
        choice={choice}
        typed={typed}
        searched={typed}
        onType={setTyped}
        isPicked={(item) => keys.has(choice(item).key)}
        onTake={(item, byScan) => {
          const { key } = choice(item);
          if (byScan) setTyped('');
          // A second click removes an entry. A second scan does not, because people scan the same article twice.
          if (!keys.has(key)) onChange([...picked, item]);
          else if (!byScan) onChange(without(key));
        }}
      >
        {picked.length > 0 && (
          <div className={look.picked}>
            {picked.map((item, at) => {
              const { key, name } = choice(item);
              return (
                <span key={key} className={look.pickedOne}>
                  {mark?.(item, at)}
                  <span className="truncate" title={name}>
                    {name}
                  </span>
                  <button
                    type="button"
                    title="Remove"
                    aria-label={`Remove ${name}`}
                    className={look.pickedRemove}
                    onClick={() => onChange(without(key))}
                  >
                    <X className="size-3.5" aria-hidden="true" />
                  </button>
                </span>
              );
            })}
          </div>
        )}
      </PickList>
    </div>
  );
}

type AddNew<Item> = (searched: string, take: (item: Item) => void) => ReactNode;

const SHOWN = 50;
const NONE = { text: '', at: -1 };

/** The search field and the list of found entries. */
function PickList<Item>({
  label,
  placeholder = 'Search…',
  items,
  choice,
  none = 'Nothing found',
  typed,
  searched,
  onType,
  open,
  isDropdown,
  showsPicked,
  onOpen,
  onLeave,
  isPicked,
  pickedSign = '✓',
  onTake,
  markRow,
  addNew,
  autoFocus,
  picksOnTab,
  dialogTakesEscape,
  dialogTakesEnter,
  children,
}: PickerProps<Item> & {
  typed: string;
  searched: string;
  onType: (text: string) => void;
  open: boolean;
  /** The list opens over the contents below, and closes after a choice. */
  isDropdown?: boolean;
  showsPicked?: boolean;
  onOpen?: (open: boolean) => void;
  onLeave?: () => void;
  isPicked: (item: Item) => boolean;
  pickedSign?: string;
  onTake: (item: Item, byScan: boolean) => void;
  markRow?: (item: Item) => ReactNode;
  addNew?: AddNew<Item>;
  children?: ReactNode;
}) {
  const index = useMemo(() => indexChoices(items ?? [], choice), [items, choice]);
  const text = useDeferredValue(searched);
  const found = useMemo(() => findChoices(index, text), [index, text]);
  const shown = found.slice(0, SHOWN);
  const [highlighted, setHighlighted] = useState(NONE);
  // At first, a search text highlights its first row, unless the dialog takes Enter. Without a text or an arrow key no
  // row is highlighted, and Enter chooses nothing.
  const at =
    highlighted.text === text ? Math.min(highlighted.at, shown.length - 1) : text && !dialogTakesEnter ? 0 : -1;
  const list = useRef<HTMLDivElement>(null);
  const box = useCombobox({ isOpen: open, highlighted: shown[at]?.key });

  const takesEscape = isDropdown && open && !dialogTakesEscape;
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (open && isDropdown) {
      ignoreSecondClick(field.current);
      list.current?.scrollIntoView({ block: 'nearest' });
      field.current?.scrollIntoView({ block: 'nearest' });
    }
    if (!open) setHighlighted(NONE);
    // Select the chosen name, so that the next scan replaces it.
    if (!open && document.activeElement === field.current) field.current?.select();
  }, [open, isDropdown]);

  const adding = useRef<HTMLDivElement>(null);
  const form =
    open &&
    items &&
    found.length === 0 &&
    text.trim() &&
    addNew?.(text.trim(), (item) => {
      // Move the focus first, because the form closes and the focus would be lost with it.
      field.current?.focus();
      onTake(item, false);
    });

  function take(item: Item, byScan: boolean) {
    onTake(item, byScan);
    // The list stays open with this search. Select the text, so that the next word replaces it.
    if (!isDropdown && document.activeElement === field.current) field.current?.select();
  }

  /**
   * Closes the list when the focus leaves the field. During a click it waits until the mouse is released: the clicked
   * button may be below the list, and would move away.
   */
  function leave({ relatedTarget }: FocusEvent) {
    if (adding.current?.contains(relatedTarget)) return;
    // Close the list after the focus has moved: a dialog that loses an element during the move may take the focus.
    if (!document.documentElement.matches(':active')) return void setTimeout(() => onLeave?.());
    const left = () => document.activeElement !== field.current && onLeave?.();
    window.addEventListener('mouseup', () => setTimeout(left), { once: true });
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
    if (step) {
      event.preventDefault();
      if (!open) return onOpen?.(true);
      const next = Math.max(0, Math.min(shown.length - 1, at + step));
      setHighlighted({ text, at: next });
      list.current?.querySelectorAll('[role="option"]')[next]?.scrollIntoView({ block: 'nearest' });
    } else if (event.key === 'Enter' && dialogTakesEnter && highlighted.text !== searched) {
      return;
    } else if (event.key === 'Enter' && open && isDropdown && !searched && at < 0 && items?.some(isPicked)) {
      // Nothing is typed or highlighted. Keep the choice, and let the dialog handle Enter.
      onOpen?.(false);
    } else if (open && (event.key === 'Enter' || (picksOnTab && searched && event.key === 'Tab' && !event.shiftKey))) {
      // Keep Enter from the dialog. The list may not show the last typed characters yet, so search again.
      if (event.key === 'Enter') event.preventDefault();
      const now = searched === text ? found : findChoices(index, searched);
      const [scanned] = index.withCode(searched);
      // An unknown barcode must not choose the first entry found, because it may be a part of another barcode.
      const isUnknown = !scanned && isEndOfBarcodeScan(event.nativeEvent, searched);
      const taken = scanned ?? now[searched === text ? at : searched ? 0 : -1];
      if (isUnknown) {
        refuseUnknownCode(searched);
        // Select the text, so that the next scan replaces it.
        field.current?.select();
      } else if (taken) take(taken.item, !!scanned);
      else adding.current?.querySelector('input')?.focus();
    } else if (event.key === 'Escape' && takesEscape) {
      event.preventDefault();
      onOpen?.(false);
    }
  }

  return (
    <>
      <SearchField
        ref={field}
        {...box.field}
        aria-label={label}
        placeholder={placeholder}
        value={typed}
        autoFocus={autoFocus}
        data-takes-scans={index.entries.some(({ codes }) => codes?.length) || undefined}
        data-takes-escape={takesEscape || undefined}
        onChange={onType}
        // Select the chosen name, so that the next key replaces it.
        onFocus={({ currentTarget }) => (showsPicked && typed && !open ? currentTarget.select() : onOpen?.(true))}
        onClick={() => onOpen?.(true)}
        onBlur={leave}
        onKeyDown={onKeyDown}
      />
      {children}
      {form && (
        // A click may focus only the fields of the form.
        // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus
        <div ref={adding} onMouseDown={(event) => event.target instanceof HTMLInputElement || event.preventDefault()}>
          {form}
        </div>
      )}
      {open && !form && (
        // Keep the focus in the field when somebody presses in the list.
        // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus
        <div
          ref={list}
          tabIndex={-1}
          className={cx(look.pickList, look.pickOpen, isDropdown && look.pickHang)}
          onMouseDown={(event) => event.preventDefault()}
        >
          <div role="listbox" {...box.list} aria-label={label} className="divide-y divide-line">
            {shown.map(({ item, key, name, note, noteTone, figure, figureTone }) => {
              const picked = isPicked(item);
              return (
                <button
                  key={key}
                  role="option"
                  {...box.option(key)}
                  aria-checked={isDropdown ? undefined : picked}
                  className={look.pick}
                  onClick={() => take(item, false)}
                >
                  {!isDropdown && <Tick on={picked} />}
                  <span className="min-w-0 flex-1 wide:flex wide:flex-wrap wide:items-baseline wide:gap-x-3">
                    {/* The note moves below the name if there is little room. */}
                    <span className="block font-medium wide:flex-1 wide:basis-40">
                      {name} {markRow?.(item)}
                    </span>
                    {note && <span className={cx('money text-xs', noteTone ?? 'text-ink-2')}>{note}</span>}
                  </span>
                  {figure && (
                    <span className={cx('money text-right font-medium', figureTone ?? 'text-ink-3')}>{figure}</span>
                  )}
                  {isDropdown && picked && (
                    <span className="shrink-0 font-medium text-accent-strong">{pickedSign}</span>
                  )}
                </button>
              );
            })}
          </div>
          {found.length === 0 && <div className={look.pickRest}>{items ? none : 'Loading…'}</div>}
          {found.length > SHOWN && (
            <div className={look.pickRest}>
              First {SHOWN} of {found.length.toLocaleString('en-PH')}. Type more to narrow it.
            </div>
          )}
        </div>
      )}
    </>
  );
}

function Tick({ on }: { on: boolean }) {
  return (
    <span
      aria-hidden="true"
      className={cx(
        'flex size-4 shrink-0 items-center justify-center rounded-sm border phone:size-5',
        on ? 'border-accent bg-accent text-on-accent' : 'border-line-strong',
      )}
    >
      {on && <Check className="size-3.5" strokeWidth={3} />}
    </span>
  );
}

/** A search field with its icon: `<SearchField aria-label="Search sales" value={text} onChange={setText} />` */
export function SearchField({ className, ...rest }: Parameters<typeof Input>[0]) {
  return (
    <div className={cx('relative', className)}>
      <Search className={look.searchSign} aria-hidden="true" />
      <Input type="search" autoComplete="off" className={look.search} {...rest} />
    </div>
  );
}
