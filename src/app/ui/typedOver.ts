import { type FormEvent, type SyntheticEvent, useLayoutEffect, useRef } from 'react';

type Field = SyntheticEvent<HTMLInputElement>;

const NO_INPUT = { isByHand: false, isAllThereIs: false };

/**
 * For fields with a number or a time: what is typed first takes the place of what stands there, whoever has set the cursor.
 * It stands at the right of its field, so a click means the field, and only the next one a place within it: never the one
 * before the first digit, where each click beside the number leads.
 *
 *     const { typed, ...marking } = useTypedOver(value);
 *     <input {...marking} value={value} onChange={({ target }) => onChange(typed(target.value))} />
 */
export function useTypedOver(value: string) {
  /** While it has the cursor. */
  const field = useRef<HTMLInputElement>(undefined);
  /** The next click still means the field. */
  const isFirstClick = useRef(false);
  /** Marked, but the browser or React will yet set the cursor. */
  const isUnsettled = useRef(false);
  /** `isAllThereIs`: nothing else is left in the field. */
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
    // A button has put it in while the cursor stayed here, or a scan has left it as it was.
    begin(field.current);
    markAll(field.current);
  });

  return {
    /** What was typed, as the owner is told of it; nothing where they are not. */
    typed<Text extends string | undefined>(text: Text): Text {
      if (text === undefined) {
        // A "₱" before the amount: what it took the place of comes back, and still gives way.
        if (lastInput.current.isAllThereIs) markOnceSettled();
      } else if (lastInput.current.isByHand) lastTyped.current = text;
      return text;
    },
    onFocusCapture({ currentTarget }: Field) {
      // Else it was pressed, or somebody has only looked at another window.
      if (field.current === currentTarget) return;
      begin(currentTarget);
      markAll(currentTarget);
    },
    onBlurCapture({ currentTarget }: Field) {
      if (document.activeElement !== currentTarget) field.current = undefined;
    },
    onMouseDownCapture({ button, currentTarget }: React.MouseEvent<HTMLInputElement>) {
      if (button !== 0) return;
      // It becomes a click, or draws over a part of what stands there.
      if (!field.current) begin(currentTarget);
      // What is marked would be dragged away by a mouse, and stay marked under a finger.
      else if (isAllMarked(currentTarget)) currentTarget.setSelectionRange(0, 0);
    },
    onClickCapture({ detail, currentTarget }: React.MouseEvent<HTMLInputElement>) {
      const { selectionStart, selectionEnd, value } = currentTarget;
      const isDrawn = selectionStart !== selectionEnd && !isAllMarked(currentTarget);
      const isBeside = selectionEnd === 0;
      // By itself a browser takes the point or the colon for the end of a word.
      if (detail === 2) markOnceSettled();
      else if (isBeside && lastInput.current.isByHand) currentTarget.setSelectionRange(value.length, value.length);
      else if (isBeside || (isFirstClick.current && !isDrawn)) markOnceSettled();
      isFirstClick.current = false;
    },
    onKeyDownCapture({ currentTarget }: Field) {
      // Of somebody fast.
      if (isUnsettled.current) markAll(currentTarget);
    },
    onInputCapture({ isTrusted, nativeEvent, currentTarget }: FormEvent<HTMLInputElement>) {
      const isAllThereIs = nativeEvent instanceof InputEvent && nativeEvent.data === currentTarget.value;
      lastInput.current = { isByHand: isTrusted, isAllThereIs };
      isUnsettled.current = isFirstClick.current = false;
    },
  };
}

/** Some phones do nothing at `select()`. */
const markAll = (field: HTMLInputElement) => field.setSelectionRange(0, field.value.length);

const isAllMarked = ({ selectionStart, selectionEnd, value }: HTMLInputElement) =>
  selectionStart === 0 && selectionEnd === value.length;
