import { type FormEvent, type SyntheticEvent, useLayoutEffect, useRef } from 'react';

type Field = SyntheticEvent<HTMLInputElement>;

const NO_INPUT = { isByHand: false, isAllThereIs: false };

/**
 * For fields with a number or a time: Tab or a click into the field selects the whole value, so that typing replaces
 * it. Another click can set the cursor, but never at the start: 100 typed there would turn 275.00 into 100275.00.
 *
 *     const { typed, ...marking } = useReplaceOnTyping(value);
 *     <input {...marking} value={value} onChange={({ target }) => onChange(typed(target.value))} />
 */
export function useReplaceOnTyping(value: string) {
  /** The field, while it has the focus. */
  const field = useRef<HTMLInputElement>(undefined);
  /** Whether a click on the digits selects them all. */
  const isFirstClick = useRef(false);
  /** Whether the browser or React may still move the cursor after we selected the value. */
  const isUnsettled = useRef(false);
  /** The last input. `isAllThereIs` means that the field holds nothing else. */
  const lastInput = useRef(NO_INPUT);
  const lastTyped = useRef(value);

  function begin(entered: HTMLInputElement) {
    field.current = entered;
    isFirstClick.current = true;
    lastInput.current = NO_INPUT;
  }

  function markOnceSettled() {
    isUnsettled.current = true;
    setTimeout(() => {
      if (isUnsettled.current && field.current) markAll(field.current);
      isUnsettled.current = false;
    });
  }

  useLayoutEffect(() => {
    if (value === lastTyped.current) return;
    lastTyped.current = value;
    if (!field.current) return;
    // The value was changed from outside, for example by a button. Select it again.
    begin(field.current);
    markAll(field.current);
  });

  return {
    /** Call this with the typed text before `onChange`; with undefined if the text was refused. */
    typed<Text extends string | undefined>(text: Text): Text {
      if (text === undefined) {
        // A refused key, such as "₱", had replaced the value. The value comes back, so select it again.
        if (lastInput.current.isAllThereIs) markOnceSettled();
      } else if (lastInput.current.isByHand) lastTyped.current = text;
      return text;
    },
    onFocusCapture({ currentTarget }: Field) {
      // The field had the focus already: it was clicked, or the window became active again.
      if (field.current === currentTarget) return;
      begin(currentTarget);
      markAll(currentTarget);
    },
    onBlurCapture({ currentTarget }: Field) {
      if (document.activeElement !== currentTarget) field.current = undefined;
    },
    onMouseDownCapture({ button, currentTarget }: React.MouseEvent<HTMLInputElement>) {
      if (button !== 0) return;
      // This press may become a click, or the start of selecting a part of the value.
      if (!field.current) begin(currentTarget);
      // Remove the selection: a mouse would drag it away, and a finger could not place the cursor.
      else if (isAllMarked(currentTarget)) currentTarget.setSelectionRange(0, 0);
    },
    onClickCapture({ detail, currentTarget }: React.MouseEvent<HTMLInputElement>) {
      const { selectionStart, selectionEnd, value } = currentTarget;
      const isDrawn = selectionStart !== selectionEnd && !isAllMarked(currentTarget);
      const isBeside = selectionEnd === 0;
      // A double click selects the whole value. Browsers may stop at the point or colon.
      if (detail === 2) markOnceSettled();
      else if (isBeside && lastInput.current.isByHand) currentTarget.setSelectionRange(value.length, value.length);
      else if (isBeside || (isFirstClick.current && !isDrawn)) markOnceSettled();
      isFirstClick.current = false;
    },
    onKeyDownCapture({ currentTarget }: Field) {
      // Somebody may type before the value is selected again.
      if (isUnsettled.current) markAll(currentTarget);
    },
    onInputCapture({ isTrusted, nativeEvent, currentTarget }: FormEvent<HTMLInputElement>) {
      const isAllThereIs = nativeEvent instanceof InputEvent && nativeEvent.data === currentTarget.value;
      lastInput.current = { isByHand: isTrusted, isAllThereIs };
      isUnsettled.current = isFirstClick.current = false;
    },
  };
}

/** Selects the whole value. `select()` does nothing on some phones. */
export const markAll = (field: HTMLInputElement) => field.setSelectionRange(0, field.value.length);

const isAllMarked = ({ selectionStart, selectionEnd, value }: HTMLInputElement) =>
  selectionStart === 0 && selectionEnd === value.length;
