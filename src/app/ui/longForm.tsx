import { ChevronDown } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Link } from 'wouter';
import { useAct } from './act.ts';
import { useBriefly } from './briefly.ts';
import { Button } from './button.tsx';
import { cx, look } from './classes.ts';
import type { Draft } from './draft.ts';
import { LeaveWarning } from './leaveWarning.tsx';
import { scrollBehavior } from './motion.ts';
import { EmojiText, ErrorLine } from './text.tsx';

/**
 * A long page of cards with fields. An index follows the scrolling: a column in windows over 900 px, a list in
 * narrower ones and on the phone. It finds the cards automatically. `elsewhere` adds links to other pages.
 *
 *     <LongForm title="Settings">
 *       <FormGroup name="Store settings">
 *         <FormCard name="Currency" help="Shown before all prices."><Field … /></FormCard>
 *         <SaveBar act="Save Settings" form={form} save={saveSettings} />
 *       </FormGroup>
 *     </LongForm>
 */
export function LongForm({
  title,
  elsewhere,
  children,
}: {
  title: string;
  elsewhere?: { name: string; links: readonly { name: string; href: string }[] };
  children: ReactNode;
}) {
  const page = useRef<HTMLDivElement>(null);
  const links = useRef<HTMLDivElement>(null);
  const { groups, current, goTo } = useIndex(page);
  const column = useEntryInView(current);

  function choose(name: string) {
    const link = [...(links.current?.querySelectorAll('a') ?? [])].find(({ textContent }) => textContent === name);
    // Click the link, so that the warning about unsaved changes appears.
    if (link) link.click();
    else goTo(name);
  }

  return (
    <div
      ref={page}
      className="relative h-full scroll-pt-4 scroll-pb-20 overflow-y-auto wide:[container-type:size] max-two:scroll-pt-18 phone:scroll-pt-18 low:scroll-pb-4"
    >
      <div className="mx-auto max-w-[78rem] gap-6 px-4 two:wide:flex phone:px-3">
        <nav
          ref={column}
          aria-label={title}
          className="sticky top-0 max-h-[100cqh] w-58 shrink-0 self-start scroll-pb-20 overflow-y-auto py-3 max-two:hidden phone:hidden"
        >
          {elsewhere && (
            <div ref={links} className="mb-3">
              <h2 className={groupName}>{elsewhere.name}</h2>
              {elsewhere.links.map(({ name, href }) => (
                <Link key={name} href={href} className={entry}>
                  {name}
                </Link>
              ))}
            </div>
          )}
          {groups.map(({ name, cards }) => (
            <div key={name} className="mb-3">
              <h2 className={groupName}>{name}</h2>
              {cards.map((card) => (
                <a
                  key={card}
                  href={`#${anchorOf(card)}`}
                  aria-current={card === current ? 'true' : undefined}
                  className={entry}
                  onClick={(event) => {
                    event.preventDefault();
                    goTo(card);
                  }}
                >
                  {card}
                </a>
              ))}
            </div>
          ))}
        </nav>
        <div className="sticky top-0 z-20 -mx-4 border-b border-line bg-page px-4 py-2 two:wide:hidden phone:-mx-3 phone:px-3">
          <div className="relative">
            <select
              aria-label="Go to"
              value={current}
              className={cx(look.field, look.select, 'h-11!')}
              onChange={(event) => choose(event.target.value)}
            >
              {elsewhere && (
                <optgroup label={elsewhere.name}>
                  {elsewhere.links.map(({ name }) => (
                    <option key={name}>{name}</option>
                  ))}
                </optgroup>
              )}
              {groups.map(({ name, cards }) => (
                <optgroup key={name} label={name}>
                  {cards.map((card) => (
                    <option key={card}>{card}</option>
                  ))}
                </optgroup>
              ))}
            </select>
            <ChevronDown className={look.selectArrow} aria-hidden="true" />
          </div>
        </div>
        <div className="min-w-0 flex-1 py-4 phone:py-3">
          <h1 className={cx(look.pageTitle, 'mb-3')}>{title}</h1>
          <div className="space-y-3">{children}</div>
        </div>
      </div>
    </div>
  );
}

const groupName = 'mb-1 px-3 text-xs font-semibold text-ink-3';
// The negative scroll margin keeps the Tab key from scrolling the page when it reaches an entry of the index.
const entry =
  'flex h-6.5 -scroll-mb-20 items-center truncate rounded-md px-3 text-sm text-ink-2 hover:bg-surface-2 hover:text-ink aria-[current]:bg-accent-soft aria-[current]:font-semibold aria-[current]:text-accent-strong';

/** Cards that belong together, for example because one button saves them. The index shows the name above them. */
export function FormGroup({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div data-form-group={name} className="space-y-3">
      {children}
    </div>
  );
}

/** A card of a long form, with its name and help at the left and its fields at the right. */
export function FormCard({
  name,
  title = name,
  help,
  beside,
  className,
  children,
}: {
  /** The name in the index. */
  name: string;
  title?: string;
  help?: ReactNode;
  /** A switch or a badge beside the title. */
  beside?: ReactNode;
  className?: string;
  children?: ReactNode;
}) {
  return (
    <section
      id={anchorOf(name)}
      data-form-card={name}
      aria-label={name}
      className={cx(
        look.card,
        'grid grid-cols-[17rem_minmax(0,1fr)] gap-x-8 gap-y-3 p-5 max-three:grid-cols-1 phone:grid-cols-1 phone:p-4',
        className,
      )}
    >
      <div>
        <div className="flex items-center justify-between gap-3">
          <h2 className={look.cardTitle}>
            <EmojiText>{title}</EmojiText>
          </h2>
          {beside}
        </div>
        {help && <div className="mt-1 text-sm text-ink-2">{help}</div>}
      </div>
      {children && <div className="min-w-0">{children}</div>}
    </section>
  );
}

/** The bar that saves a form. It warns before somebody leaves the page with unsaved changes. */
export function SaveBar<Values extends object>({
  act,
  form,
  save,
  className,
}: SaveProps<Values> & {
  /** The text of the button: "Save Settings". */
  act: string;
  /** The classes of the button. */
  className?: string;
}) {
  const { changed } = form;
  const { error, undo, button } = useSave({ form, save });
  return (
    <div className="sticky bottom-0 z-10 -mx-4 low:static flex flex-wrap items-center justify-end gap-x-4 gap-y-2 border-t border-line bg-page px-4 py-3 phone:keep-clear phone:-mx-3 phone:px-3">
      {error ? (
        <ErrorLine className="mr-auto min-w-0 flex-1 phone:basis-full">{error}</ErrorLine>
      ) : (
        changed.length > 0 && (
          <p role="status" className="mr-auto min-w-0 flex-1 truncate text-sm text-ink-2 phone:basis-full">
            Not saved: {changed.join(', ')}
          </p>
        )
      )}
      {changed.length > 0 && !button.busy && (
        <Button kind="quiet" size="large" onClick={undo}>
          Undo changes
        </Button>
      )}
      <Button kind="main" size="large" className={cx('wide:min-w-48 phone:flex-1', className)} {...button}>
        {button.children ?? act}
      </Button>
      <LeaveWarning when={changed.length > 0} />
    </div>
  );
}

interface SaveProps<Values extends object> {
  /** The result of `useDraft`. */
  form: Draft<Values>;
  /** Saves the changes, and resolves when the record was read again. Errors are shown until the next try. */
  save: (changes: Partial<NoInfer<Values>>) => unknown;
}

/** Saves a card that has its own button: `<Button {...button}>{button.children ?? 'Save Accounts'}</Button>`. */
export function useSave<Values extends object>({ form, save }: SaveProps<Values>) {
  const { isBusy, error, act, forgetError } = useAct();
  const [isSaved, tellSaved] = useBriefly();
  const isUnchanged = form.changed.length === 0;

  async function send() {
    await save(form.changes);
    form.forget(form.changes);
    tellSaved();
  }

  function undo() {
    form.forget();
    forgetError();
  }

  const button = {
    obstacle: isUnchanged && !isSaved && 'Everything is saved',
    busy: isBusy && 'Saving…',
    onClick: () => isUnchanged || act(send),
    children: isUnchanged && isSaved ? '✓ Saved!' : undefined,
  };
  return { error: error && `Save failed: ${error}`, undo, button };
}

interface IndexGroup {
  name: string;
  cards: string[];
}

/** A card counts as read when it begins above this line, measured from the top of the page. */
const READ_FROM_PX = 100;

const anchorOf = (name: string) => name.toLowerCase().replace(/\W+/g, '-');

/** Finds the cards on the page and the one in view. It watches for cards that appear later. */
function useIndex(page: { current: HTMLElement | null }) {
  const [groups, setGroups] = useState<IndexGroup[]>([]);
  const [current, setCurrent] = useState('');

  useEffect(() => {
    const scroller = page.current;
    if (!scroller) return;
    const cards = () => [...scroller.querySelectorAll<HTMLElement>('[data-form-card]')];
    const follow = () => {
      const { top, height } = scroller.getBoundingClientRect();
      const isAtEnd = scroller.scrollTop > 0 && scroller.scrollTop + height >= scroller.scrollHeight - 2;
      const read = isAtEnd
        ? undefined
        : cards().findLast((card) => card.getBoundingClientRect().top <= top + READ_FROM_PX);
      setCurrent((read ?? cards().at(isAtEnd ? -1 : 0))?.dataset.formCard ?? '');
    };
    const look = () => {
      const found: IndexGroup[] = [];
      for (const card of cards()) {
        const name = card.closest<HTMLElement>('[data-form-group]')?.dataset.formGroup ?? '';
        const group = found.find((group) => group.name === name) ?? { name, cards: [] };
        if (group.cards.length === 0) found.push(group);
        group.cards.push(card.dataset.formCard ?? '');
      }
      setGroups((groups) => (JSON.stringify(groups) === JSON.stringify(found) ? groups : found));
      follow();
    };
    look();
    const observer = new MutationObserver(look);
    observer.observe(scroller, { childList: true, subtree: true });
    scroller.addEventListener('scroll', follow, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', follow);
    };
  }, [page]);

  function goTo(card: string) {
    document.getElementById(anchorOf(card))?.scrollIntoView({ behavior: scrollBehavior() });
  }
  return { groups, current, goTo };
}

/** Scrolls an index that is longer than the window, so that the `current` entry and its neighbours are visible. */
function useEntryInView(current: string) {
  const column = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scroll again when another card is in view
  useEffect(() => {
    const entry = column.current?.querySelector('[aria-current]')?.getBoundingClientRect();
    const box = column.current?.getBoundingClientRect();
    if (!column.current || !entry || !box) return;
    const above = Math.min(0, entry.top - entry.height - box.top);
    const below = Math.max(0, entry.bottom + entry.height - box.bottom);
    column.current.scrollTop += above + below;
  }, [current]);
  return column;
}
