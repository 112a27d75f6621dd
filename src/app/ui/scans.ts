import { useEffect } from 'react';
import { playRefusal } from './refusalSound.ts';
import { toast } from './toast.tsx';

/*
 * A scanner types into whatever has the cursor and ends with Enter. On every screen a number, a date, a password or a note
 * stays as it was, and no dialog is confirmed. A text field of one line keeps what was scanned.
 *
 * A field for barcodes has `data-takes-scans`: there the Enter is its own, and its dialog still waits for one of a person.
 */

/** What a screen does with the scans that no field has a use for. */
export interface ScanTaker {
  /** Goods are known by their barcode, however short it is, and belong into no text field either. */
  isProduct(code: string): boolean;
  take(code: string): void;
}

let taker: ScanTaker | undefined;

export function useScans(next: ScanTaker) {
  useEffect(() => {
    taker = next;
    return () => {
      taker = undefined;
    };
  });
}

/** Who scans without looking hears that it did not count. */
export function refuseScan(reason: string) {
  toast(reason);
  playRefusal();
}

/** Faster than people type. */
const MOST_BETWEEN_KEYS_MS = 50;

/** Once for the page, before anything else listens to its keys. */
export function watchScans() {
  let typed = '';
  let lastKey = 0;
  const before = new Map<TypedInto, string>();
  const remember = ({ target }: Event) => {
    if (isTypedInto(target) && !before.has(target)) before.set(target, target.value);
  };

  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp } = event;
    const isFast = timeStamp - lastKey < MOST_BETWEEN_KEYS_MS;
    lastKey = timeStamp;
    if (key.length === 1) {
      if (!isFast) typed = '';
      if (!typed) before.clear();
      typed += key;
      remember(event);
    }
    if (key !== 'Enter') return;
    const code = typed;
    typed = '';
    if (isFast && code) endScan(event, code, before);
  };
  window.addEventListener('keydown', onKey, true);
  // A key may also move the focus, and then its character lands in another field.
  window.addEventListener('beforeinput', remember, true);
}

function endScan(event: KeyboardEvent, code: string, before: ReadonlyMap<TypedInto, string>) {
  const use = placeOfScan(code, kindOf(event.target), taker?.isProduct(code));
  if (use === 'typed') return;
  scanEnds.add(event);
  if (use === 'field') return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (use === 'text') {
    // The next scan looks for something else.
    if (event.target instanceof HTMLInputElement && event.target.type === 'search') write(event.target, code);
    return;
  }
  for (const [field, text] of before) write(field, text);
  if (taker) taker.take(code);
  else refuseScan('That was a barcode. Nothing was changed.');
}

type Kind = 'scans' | 'lines' | 'text' | 'other';

/**
 * What becomes of a text that came at the speed of a scanner: "typed" by a person after all, for the "field" together with
 * its Enter, only as its "text", or "stray".
 */
export function placeOfScan(code: string, kind: Kind, isProduct = false): 'typed' | 'field' | 'text' | 'stray' {
  if (kind === 'scans') return 'field';
  if (isProduct) return 'stray';
  // Amounts have a point, names a space.
  if (!/^[^\s.]{6,}$/.test(code)) return 'typed';
  // A reason or a note is words.
  if (kind === 'lines') return /^\d+$/.test(code) ? 'stray' : 'field';
  return kind === 'text' ? 'text' : 'stray';
}

function kindOf(target: EventTarget | null): Kind {
  if (!(target instanceof HTMLElement)) return 'other';
  if (target.matches('[data-takes-scans]')) return 'scans';
  if (target instanceof HTMLTextAreaElement) return 'lines';
  const isText = target instanceof HTMLInputElement && /^(text|search|email|tel|url)$/.test(target.type);
  return isText && !/^(numeric|decimal)$/.test(target.inputMode) ? 'text' : 'other';
}

const scanEnds = new WeakSet<Event>();

/** Whether an Enter was pressed by a scanner. */
export const isEndOfScan = (event: Event): boolean => scanEnds.has(event);

type TypedInto = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

function isTypedInto(target: EventTarget | null): target is TypedInto {
  return (
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
  );
}

/** As if the person had typed it, so that the owner of the field hears of it. */
function write(field: TypedInto, text: string) {
  if (field.value === text) return;
  // React looks for changes made past the setter that it puts on each field.
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  field.dispatchEvent(new Event(field instanceof HTMLSelectElement ? 'change' : 'input', { bubbles: true }));
}
