/*
 * A text input with a list of suggestions below it. Typed text is passed on at once, and taking a
 * suggestion merely replaces it. The state is whether the list is open and which entry is
 * highlighted; the matches themselves are worked out on each render.
 */
import { useState } from 'react';
import { suggestionsFor } from '../../../domain/choices.ts';
import { cx, Input, look, useCombobox } from '../../ui/index.ts';

/** A text field that suggests names. People may type any other text. */
export function SuggestInput({
  value,
  onChange,
  options,
  placeholder,
}: {
  value: string;
  onChange: (value: string) => void;
  options: readonly string[];
  placeholder?: string;
}) {
  const [isOpen, setOpen] = useState(false);
  // With -1 nothing is highlighted, and Enter then leaves the typed text alone.
  const [at, setAt] = useState(-1);
  // Empty while closed, so its length alone tells whether a list is visible.
  const found = isOpen ? suggestionsFor(options, value) : [];
  const { field, list, option } = useCombobox({ isOpen: found.length > 0, highlighted: found[at] });

  // The highlight is dropped each time, because after new text the old index could point to a
  // different suggestion.
  function show(open: boolean) {
    setOpen(open);
    setAt(-1);
  }
  function take(suggestion: string) {
    onChange(suggestion);
    show(false);
  }

  return (
    <div className="relative">
      <Input
        {...field}
        placeholder={placeholder}
        value={value}
        data-takes-escape={found.length > 0 || undefined}
        onChange={(text) => {
          onChange(text);
          show(true);
        }}
        onFocus={() => show(true)}
        onBlur={() => show(false)}
        onKeyDown={(event) => {
          const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
          const chosen = found[at];
          // With three matches, Down at 2 stays at 2, and Up at 0 goes to -1, back to the typed
          // text.
          if (step) setAt(Math.max(-1, Math.min(found.length - 1, at + step)));
          else if (event.key === 'Escape') show(false);
          else if (event.key === 'Enter' && chosen !== undefined) take(chosen);
          else return;
          // Reached just by the keys handled above; others have returned and keep their normal
          // effect.
          event.preventDefault();
        }}
      />
      {found.length > 0 && (
        // A click on a suggestion must not take the focus from the field.
        // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus
        <div
          tabIndex={-1}
          className={cx(look.pickList, 'absolute inset-x-0 top-full z-40 mt-1 max-h-44 bg-surface shadow-floating')}
          onMouseDown={(event) => event.preventDefault()}
        >
          <div role="listbox" {...list} aria-label="Suggestions" className="divide-y divide-line">
            {found.map((suggestion) => (
              <button key={suggestion} {...option(suggestion)} className={look.pick} onClick={() => take(suggestion)}>
                {suggestion}
              </button>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}
