import { useEffect } from 'react';
import { isLikeBarcode } from '../../domain/catalog/barcodes.ts';
import { playRefusal } from './refusalSound.ts';
import { toast } from './toast.tsx';

/*
 * A scanner types into whatever has the cursor and ends with Enter or Tab. On every screen a number, a date, a choice, a
 * password or a note stays as it was, and nothing is confirmed or pressed. A text field of one line keeps what was scanned.
 *
 * A field for barcodes has `data-takes-scans`: there the Enter is its own, also in place of a Tab, and its dialog still waits
 * for one of a person. A text area with it has one barcode on each line.
 */

/** What a screen does with the scans that no field has a use for. */
export interface ScanTaker {
  /** Meant for the screen even while a text field has the cursor. */
  wants(code: string): boolean;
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

let shortBarcodes: ReadonlySet<string> = new Set();

/** The barcodes of the shop that are not told from a typed number by their length. */
export function knowShortBarcodes(codes: readonly string[]) {
  shortBarcodes = new Set(codes.map(asCode));
}

const asCode = (text: string) => text.trim().toLowerCase();

/** Faster than people type, on the average of all its keys. */
const MOST_FOR_A_KEY_MS = 70;
/** A busy radio link holds up single ones. */
const MOST_BETWEEN_KEYS_MS = 100;
/** Nobody takes the hand from the keys to the scanner in less. */
const LEAST_BEFORE_SCAN_MS = 500;
/** Faster than any hand: a scanner that stands on the counter reads while somebody types. */
const LEAST_BY_HAND_MS = 20;

/** Once for the page, before anything else listens to its keys. */
export function watchScans() {
  let typed = '';
  /** No other key was pressed since. */
  let goesOn = false;
  /** Some of it: in the middle of typing, or with two keys down at once. */
  let isByHand = false;
  let isDown = false;
  let firstKey = 0;
  let lastKey = 0;
  const before = new Map<TypedInto, string>();
  const remember = ({ target }: Event) => {
    if (isTypedInto(target) && !before.has(target)) before.set(target, target.value);
  };

  const onKey = (event: KeyboardEvent) => {
    if (scanEnds.has(event)) return;
    const { key, timeStamp } = event;
    const pause = timeStamp - lastKey;
    lastKey = timeStamp;
    if (key.length === 1) {
      if (goesOn && pause < MOST_BETWEEN_KEYS_MS) isByHand ||= isDown;
      else {
        isByHand = typed !== '' && pause < LEAST_BEFORE_SCAN_MS;
        typed = '';
        firstKey = timeStamp;
        before.clear();
      }
      goesOn = isDown = true;
      typed += key;
      remember(event);
      return;
    }
    // A scanner presses it for capital letters.
    if (key !== 'Shift') goesOn = false;
    if (key === 'Enter' || (key === 'Tab' && !event.shiftKey)) {
      const code = typed;
      typed = '';
      const msPerKey = (timeStamp - firstKey) / code.length;
      isByHand = (isByHand || isDown) && msPerKey > LEAST_BY_HAND_MS;
      if (msPerKey < MOST_FOR_A_KEY_MS) endScan(event, { code, isByHand, before });
      tellChoices();
    }
  };
  const onChange = (event: Event) => isDown && event.isTrusted && holdChoice(event);
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('keyup', () => (isDown = false), true);
  // A key may also move the focus, and then its character lands in another field.
  window.addEventListener('beforeinput', remember, true);
  window.addEventListener('input', onChange, true);
  window.addEventListener('change', onChange, true);
}

interface Scan {
  code: string;
  isByHand: boolean;
  /** What stood in the fields that it was typed into. */
  before: ReadonlyMap<TypedInto, string>;
}

function endScan(event: KeyboardEvent, { code, isByHand, before }: Scan) {
  const { key, target } = event;
  const kind = kindOf(target);
  const elsewhere = [...before].filter(([field]) => field !== target);
  let place = placeOfScan(code, kind, {
    isByHand,
    isKnown: shortBarcodes.has(asCode(code)),
    isWanted: taker?.wants(code),
  });
  // The focus has moved meanwhile, and only a part of it stands here.
  if (place === 'text' && elsewhere.length > 0) place = 'stray';
  // A Tab leads from one text to the next, a scanner's too.
  if (place === 'typed' || (place === 'text' && key === 'Tab')) return;

  scanEnds.add(event);
  for (const [field, text] of place === 'stray' ? before : elsewhere) write(field, text);
  if (place === 'field' && isTypedInto(target)) write(target, withCode(target, before.get(target), code));
  if (kind === 'scans' && key === 'Enter') return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (kind === 'scans') pressEnter(target);
  if (place !== 'stray') return;
  if (taker) taker.take(code);
  else refuseScan('That was a barcode. Nothing was changed.');
}

/** A field for barcodes with their Enter, one with a barcode on each line, one to search in, a text, a longer one, or none of these. */
type Kind = 'scans' | 'codes' | 'search' | 'text' | 'lines' | 'other';

/**
 * What becomes of a text that came at the speed of a scanner: "typed" by a person after all, for the "field", a part of its
 * "text", or "stray".
 */
export function placeOfScan(
  code: string,
  kind: Kind,
  is: { isByHand?: boolean; isKnown?: boolean; isWanted?: boolean } = {},
): 'typed' | 'field' | 'text' | 'stray' {
  const takesScans = kind === 'scans' || kind === 'codes';
  const isShortBarcode = !is.isByHand && (is.isKnown || is.isWanted || (takesScans && code.length > 2));
  if (!isLikeBarcode(code) && !isShortBarcode) return 'typed';
  if (takesScans) return 'field';
  if (is.isWanted) return 'stray';
  if (kind === 'search') return 'field';
  // A reason or a note is words.
  if (kind === 'lines' && !is.isKnown && /\D/.test(code)) return 'typed';
  return kind === 'text' ? 'text' : 'stray';
}

function kindOf(target: EventTarget | null): Kind {
  if (!(target instanceof HTMLElement)) return 'other';
  const takesScans = target.matches('[data-takes-scans]');
  if (target instanceof HTMLTextAreaElement) return takesScans ? 'codes' : 'lines';
  if (takesScans) return 'scans';
  if (!(target instanceof HTMLInputElement) || /^(numeric|decimal)$/.test(target.inputMode)) return 'other';
  if (target.type === 'search') return 'search';
  return /^(text|email|tel|url)$/.test(target.type) ? 'text' : 'other';
}

/** What was searched for gives way to the barcode, but not how many are wanted: "3*". */
function withCode(field: TypedInto, before = '', code: string): string {
  if (!(field instanceof HTMLTextAreaElement)) return (/^[\d.]+\*/.exec(before)?.[0] ?? '') + code;
  // All of it was marked, to be replaced.
  const kept = field.value === code ? '' : before.trim();
  return `${kept && `${kept}\n`}${code}\n`;
}

const scanEnds = new WeakSet<Event>();

/** Whether an Enter was pressed by a scanner. */
export const isEndOfScan = (event: Event): boolean => scanEnds.has(event);

function pressEnter(target: EventTarget | null) {
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  scanEnds.add(enter);
  target?.dispatchEvent(enter);
}

type TypedInto = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

function isTypedInto(target: EventTarget | null): target is TypedInto {
  return (
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
  );
}

/** As if the person had typed it, so that the owner of the field hears of it. */
function write(field: TypedInto, text: string) {
  const isNews = field.value !== text && !untold.has(field);
  untold.delete(field);
  // React looks for changes made past the setter that it puts on each field. A half-typed date is empty, and still to be cleared.
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  if (isNews) tell(field);
}

const tell = (field: TypedInto) =>
  field.dispatchEvent(new Event(field instanceof HTMLSelectElement ? 'change' : 'input', { bubbles: true }));

/** Lists and dates that have changed by a key, when it may still turn out to be a scanner's. */
const untold = new Set<TypedInto>();
let telling: ReturnType<typeof setTimeout> | undefined;

/** Another day or choice may change the whole page, which can't be put back like a field. */
function holdChoice(event: Event) {
  const { target } = event;
  if (!isTypedInto(target) || !/^(date|select-one)$/.test(target.type)) return;
  event.stopImmediatePropagation();
  untold.add(target);
  clearTimeout(telling);
  telling = setTimeout(tellChoices, MOST_BETWEEN_KEYS_MS);
}

function tellChoices() {
  for (const field of untold) {
    untold.delete(field);
    tell(field);
  }
}
