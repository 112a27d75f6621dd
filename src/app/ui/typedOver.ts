import { type KeyboardEvent, type SyntheticEvent, useLayoutEffect, useRef } from 'react';

type Field = SyntheticEvent<HTMLInputElement>;

/**
 * For fields with a number or a time: what is typed first takes the place of what stands there, whoever has set the cursor.
 * It stands at the right of its field, so a click means the field, and only the next one a place within it.
 *
 *     const { typed, ...marking } = useTypedOver(value);
 *     <input {...marking} value={value} onChange={({ target }) => onChange(typed(target.value))} />
 */
export function useTypedOver(value: string) {
  /** While it has the cursor. */
  const field = useRef<HTMLInputElement>(undefined);
  const isMarked = useRef(false);
  /** The next click still means the field. */
  const isFirstClick = useRef(false);
  const isByHand = useRef(false);
  const lastTyped = useRef(value);

  function mark({ again }: { again: boolean }) {
    isMarked.current = true;
    isFirstClick.current = again;
    field.current?.select();
  }

  useLayoutEffect(() => {
    if (value === lastTyped.current) return;
    lastTyped.current = value;
    // A button has put it in while the cursor stayed here, or a scan has left it as it was.
    if (field.current) mark({ again: true });
  });

  return {
    /** What was typed, as the owner is told of it. */
    typed(text: string): string {
      if (isByHand.current) lastTyped.current = text;
      return text;
    },
    onFocusCapture({ currentTarget }: Field) {
      // Else somebody has only looked at another window.
      if (field.current === currentTarget) return;
      field.current = currentTarget;
      mark({ again: true });
    },
    onBlurCapture({ currentTarget }: Field) {
      if (document.activeElement !== currentTarget) field.current = undefined;
    },
    onClickCapture({ currentTarget: { selectionStart: start, selectionEnd: end, value } }: Field) {
      const isDrawn = start !== end && !(start === 0 && end === value.length);
      if (isDrawn || !isFirstClick.current) {
        isMarked.current = isFirstClick.current = false;
        return;
      }
      mark({ again: false });
      // The browser sets the cursor only after it has told of the click.
      setTimeout(() => isMarked.current && field.current?.select());
    },
    onKeyDownCapture({ key, currentTarget }: KeyboardEvent<HTMLInputElement>) {
      if (/^(Arrow(Left|Right)|Home|End)$/.test(key)) isMarked.current = false;
      // Who is fast types before the cursor is set.
      else if (isMarked.current) currentTarget.select();
    },
    onInputCapture({ isTrusted }: Field) {
      isByHand.current = isTrusted;
      isMarked.current = isFirstClick.current = false;
    },
  };
}
