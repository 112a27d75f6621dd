import { useEffect } from 'react';
import { isLikeBarcode } from '../../domain/catalog/barcodes.ts';
import { playRefusal } from './refusalSound.ts';
import { toast } from './toast.tsx';
import { dispatchInputEvents, type FormControl, isFormControl, setValueSilently } from './typing.ts';

/*
 * A scanner types its code into the field that has the cursor, and ends with Enter or Tab. A detected scan leaves
 * numbers, dates and select boxes as they were. Its Enter confirms no dialog and presses no button, and neither does a
 * space in the code. A text field of one line keeps the scanned code, unless the screen wants it. Notes may keep codes
 * with letters, which look like words.
 *
 * A field for barcodes has the attribute `data-takes-scans`. It receives an Enter after a scan, even if the scanner
 * sent a Tab. A dialog around it ignores this Enter, and waits for the Enter of a person. A text area with this
 * attribute starts a new line instead.
 */

/** How a screen handles the scans that no field takes. */
export interface ScanHandler {
  /** Whether a code is meant for the screen, even while a text field has the cursor. */
  wants(code: string): boolean;
  take(code: string): void;
}

let taker: ScanHandler | undefined;

export function useScans(next: ScanHandler) {
  useEffect(() => {
    taker = next;
    return () => {
      taker = undefined;
    };
  });
}

/** Refuses a scan with a message and a sound, because people scan without looking at the screen. */
export function refuseScan(reason: string) {
  toast(reason);
  playRefusal();
}

export const refuseStrayScan = () => refuseScan('That was a barcode. Nothing was changed.');

export const refuseUnknownCode = (code: string) => refuseScan(`No product found for "${code.trim()}".`);

let shortBarcodes: ReadonlySet<string> = new Set();

/** Sets the shop's short barcodes. Their length doesn't distinguish them from typed numbers. */
export function setShortBarcodes(codes: readonly string[]) {
  shortBarcodes = new Set(codes.map(asCode));
}

const asCode = (text: string) => text.trim().toLowerCase();

/** The longest average time between the keys of a scan. People usually type more slowly. */
const MOST_FOR_A_KEY_MS = 70;
/** The longest pause between two keys of a scan. It exceeds the average, because a radio link delays single keys. */
const MOST_BETWEEN_KEYS_MS = 100;
/** Nobody moves a hand from the keys to the scanner faster. An interrupted radio link is also back within this time. */
export const MIN_PAUSE_BEFORE_SCAN_MS = 500;
/**
 * The shortest average time between keys that a person types. Faster keys come from a scanner, even in the middle of
 * typing, because a scanner on the counter needs no hand.
 */
const LEAST_BY_HAND_MS = 20;
/**
 * The longest average time between the keys before a pause within a scan. Slow radio scanners need 30 ms for a key, and
 * their link pauses, too.
 */
const MOST_BEFORE_PAUSE_MS = 40;

/** Detects scans on every screen. Call it once, before anything else listens to keys. */
export function watchScans() {
  /** The last typed characters, which may be a scan. */
  let typed = '';
  /** Whether the next character may belong to `typed`. */
  let goesOn = false;
  /** Whether two keys were down at once, which hardly any scanner does. */
  let isByHand = false;
  /** Whether `typed` began so soon after other keys that it may be typed by hand. */
  let isAmidTyping = false;
  let isDown = false;
  /** Whether the last key was the end of a scan. */
  let isAfterScan = false;
  /**
   * The time when `typed` began, to compute its average speed. If the radio link delays a key that still belongs to
   * `typed`, this time moves forward, so that the scan counts as fast. Only the part of a pause over
   * `MOST_BETWEEN_KEYS_MS` is left out. Otherwise digits that a person types after a key for "00" would look like a
   * scan.
   */
  let firstKey = 0;
  let lastKey = 0;
  /**
   * The longest pause after which a character still belongs to `typed`. It is longer once `typed` came as fast as from a
   * scanner, because a radio link may delay the rest of a scan. Zeros alone may come from a key for "00".
   */
  const longestPause = () => {
    const isFast = lastKey - firstKey < (typed.length - 1) * MOST_BEFORE_PAUSE_MS;
    const isByScanner = goesOn && !isByHand && isFast && /[^0]/.test(typed);
    return isByScanner ? MIN_PAUSE_BEFORE_SCAN_MS : MOST_BETWEEN_KEYS_MS;
  };
  const before = new Map<FormControl, string>();
  let early: EarlyKey | undefined;
  const remember = ({ target }: Event) => {
    if (isFormControl(target) && !before.has(target)) before.set(target, target.value);
  };

  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp } = event;
    // A scanner presses Shift for capital letters.
    if (key === 'Shift' || scanEnds.has(event)) return;
    const pause = timeStamp - lastKey;
    const isSoon = pause < longestPause();
    if (isSoon && pause >= MOST_BETWEEN_KEYS_MS) firstKey += pause - MOST_BETWEEN_KEYS_MS;
    lastKey = timeStamp;
    // Many scanners end with two keys. Keep the second one from the page, so that it confirms nothing.
    if (isAfterScan && /^(Enter|Tab)$/.test(key) && pause < MOST_BETWEEN_KEYS_MS) return keepFromPage(event);
    isAfterScan = false;
    if (key.length === 1) {
      if (goesOn && isSoon) isByHand ||= isDown;
      else {
        isByHand = false;
        isAmidTyping = typed !== '' && pause < MIN_PAUSE_BEFORE_SCAN_MS;
        early = isAmidTyping && typed.length === 1 ? { key: typed, before: new Map(before) } : undefined;
        typed = '';
        firstKey = timeStamp;
        before.clear();
      }
      goesOn = isDown = true;
      typed += key;
      const msPerKey = (timeStamp - firstKey) / (typed.length - 1);
      if (!isByHand && msPerKey < MOST_FOR_A_KEY_MS) {
        amidScan.add(event);
        if (key === ' ' && isPressedBySpace(event.target)) event.preventDefault();
      }
      remember(event);
      return;
    }
    goesOn = false;
    if (key === 'Enter' || (key === 'Tab' && !event.shiftKey)) {
      const code = typed;
      typed = '';
      const msPerKey = (timeStamp - firstKey) / code.length;
      const isSlow = msPerKey > LEAST_BY_HAND_MS;
      isByHand = isSlow && (isByHand || isDown);
      isAmidTyping &&= isSlow;
      if (msPerKey < MOST_FOR_A_KEY_MS) endScan(event, withEarly({ code, isByHand, isAmidTyping, before }, early));
      isAfterScan = scanEnds.has(event);
    }
  };
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('keyup', () => (isDown = false), true);
  // A key may also move the focus, and then its character lands in another field.
  window.addEventListener('beforeinput', remember, true);
}

const isPressedBySpace = (target: EventTarget | null) =>
  target instanceof Element && target.matches('button, [type=checkbox], [type=radio]');

interface Scan {
  code: string;
  isByHand: boolean;
  isAmidTyping: boolean;
  /** The text that each field had before the scan was typed into it. */
  before: ReadonlyMap<FormControl, string>;
}

/** A single key that arrived shortly before a scan. */
interface EarlyKey extends Pick<Scan, 'before'> {
  key: string;
}

/**
 * Adds an early key to the scan if the screen wants the barcode that results. A radio link may deliver the first digit
 * and delay all others.
 */
function withEarly(scan: Scan, early?: EarlyKey): Scan {
  // Ignore an early 0: it would not change the barcode, and a person may have typed it for another purpose.
  if (!early || early.key === '0') return scan;
  const code = early.key + scan.code;
  if (!isLikeBarcode(code) || !taker?.wants(code)) return scan;
  return { ...scan, code, before: new Map([...scan.before, ...early.before]) };
}

function endScan(event: KeyboardEvent, { code, isByHand, isAmidTyping, before }: Scan) {
  const { key, target } = event;
  const kind = kindOf(target);
  const elsewhere = [...before].filter(([field]) => field !== target);
  let place = placeOfScan(code, kind, {
    isByHand,
    isAmidTyping,
    isKnown: shortBarcodes.has(asCode(code)),
    isWanted: taker?.wants(code),
  });
  // The focus has moved during the scan, so this field has only a part of the code.
  if (place === 'text' && elsewhere.length > 0) place = 'stray';
  if (place === 'typed') return;

  const replaced = (isFormControl(target) && before.get(target)) || '';
  scanEnds.set(event, replaced);
  // A Tab leads from one text field to the next, even if a scanner sent it.
  if (place === 'text' && key === 'Tab') return;
  for (const [field, text] of place === 'stray' ? before : elsewhere) write(field, text);
  if (place === 'field' && isFormControl(target)) write(target, withCode(target, replaced, code));
  if (kind === 'scans' && key === 'Enter') return;
  keepFromPage(event);
  if (kind === 'scans') pressEnter(target, replaced);
  if (place !== 'stray') return;
  if (taker) taker.take(code);
  else refuseStrayScan();
}

function keepFromPage(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * The kind of field that has the cursor. "scans" takes barcodes and their Enter, "codes" takes one barcode on each
 * line, "text" has one line, and "lines" has several. "other" is not for words: a number, a date, a choice.
 */
type Kind = 'scans' | 'codes' | 'search' | 'text' | 'lines' | 'password' | 'other';

/**
 * The least length at which any text counts as a scan, except a password. The text of a QR code may have spaces and
 * points.
 */
const LEAST_FOR_QR_CODE = 20;

/**
 * Decides what happens to a text that arrived at the speed of a scanner. "typed": it counts as typed by hand. "field":
 * the field takes it as a barcode. "text": it stays in the field as a part of its text. "stray": the field gets its old
 * text back, and the screen takes or refuses the code.
 */
export function placeOfScan(
  code: string,
  kind: Kind,
  is: { isByHand?: boolean; isAmidTyping?: boolean; isKnown?: boolean; isWanted?: boolean } = {},
): 'typed' | 'field' | 'text' | 'stray' {
  const isQrCode = code.length >= LEAST_FOR_QR_CODE && kind !== 'password';
  // People type a familiar password as fast as a scanner. But 12 digits or a QR code count as a scan, because some
  // scanners press the next key before they release the last one.
  if (is.isByHand && kind !== 'other' && !isQrCode && !/^\d{12,}$/.test(code)) return 'typed';
  const takesScans = kind === 'scans' || kind === 'codes';
  const isShortBarcode =
    !is.isByHand && !is.isAmidTyping && (is.isKnown || is.isWanted || (takesScans && code.length > 2));
  if (!isLikeBarcode(code) && !isShortBarcode && !isQrCode) return 'typed';
  if (takesScans) return 'field';
  if (is.isWanted) return 'stray';
  if (kind === 'search') return 'field';
  // A text with letters is a part of the reason or the note that somebody types.
  if (kind === 'lines' && !is.isKnown && /\D/.test(code)) return 'typed';
  return kind === 'text' ? 'text' : 'stray';
}

function kindOf(target: EventTarget | null): Kind {
  if (!(target instanceof HTMLElement)) return 'other';
  const takesScans = target.matches('[data-takes-scans]');
  if (target instanceof HTMLTextAreaElement) return takesScans ? 'codes' : 'lines';
  if (takesScans) return 'scans';
  const isNumber = target.matches('[data-number], [inputmode=numeric], [inputmode=decimal]');
  if (!(target instanceof HTMLInputElement) || isNumber) return 'other';
  if (target.matches('[type=password], [data-masked]')) return 'password';
  if (target.type === 'search') return 'search';
  return /^(text|email|tel|url)$/.test(target.type) ? 'text' : 'other';
}

/** The field's text after a scan. The barcode replaces a search, but not the quantity before it: "3*". */
function withCode(field: FormControl, before: string, code: string): string {
  if (!(field instanceof HTMLTextAreaElement)) return (/^[\d.]+\*/.exec(before)?.[0] ?? '') + code;
  // If the whole text was selected, the scan has replaced it.
  const kept = field.value === code ? '' : before.trim();
  return `${kept && `${kept}\n`}${code}\n`;
}

/** The keys that ended a scan, with the text that the field had before it. */
const scanEnds = new WeakMap<Event, string>();

/** Whether an Enter was pressed by a scanner. */
export const isEndOfScan = (event: Event): boolean => scanEnds.has(event);

/** The text that the field had before the scan that this key ended. */
export const textBeforeScan = (event: Event): string => scanEnds.get(event) ?? '';

const amidScan = new WeakSet<Event>();

/** Whether a key came so soon after the last ones that it may belong to the same barcode. */
export const isAmidScan = (event: Event): boolean => amidScan.has(event);

/** Whether a key ended the scan of a barcode. A text without a digit was typed by a person in a hurry. */
export const isEndOfBarcodeScan = (event: Event, text: string): boolean =>
  isEndOfScan(event) && /^\S*\d\S*$/.test(text.trim());

function pressEnter(target: EventTarget | null, replaced: string) {
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  scanEnds.set(enter, replaced);
  target?.dispatchEvent(enter);
}

/** Sets the text of a field. React calls `onChange` only if the text has changed. */
function write(field: FormControl, text: string) {
  const isNews = field.value !== text;
  // A half-typed date reads as empty, but its digits still have to be cleared.
  setValueSilently(field, text);
  if (isNews) dispatchInputEvents(field);
}
