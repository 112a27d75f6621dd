import { useEffect } from 'react';
import { isLikeBarcode } from '../../domain/catalog/barcodes.ts';
import { playRefusal } from './refusalSound.ts';
import { toast } from './toast.tsx';
import { isTypedInto, setValue, type TypedInto, tellOwner } from './typing.ts';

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

export const refuseStrayScan = () => refuseScan('That was a barcode. Nothing was changed.');

export const refuseUnknownCode = (code: string) => refuseScan(`No product found for "${code.trim()}".`);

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
/** Nobody takes the hand from the keys to the scanner in less, and a radio link that stumbles is back by then. */
export const LEAST_BEFORE_SCAN_MS = 500;
/** Faster than any hand: a scanner that stands on the counter reads while somebody types. */
const LEAST_BY_HAND_MS = 20;

/** Once for the page, before anything else listens to its keys. */
export function watchScans() {
  let typed = '';
  /** No other key was pressed since. */
  let goesOn = false;
  /** Two keys were down at once, which hardly any scanner does. */
  let isByHand = false;
  /** It began so soon after other keys that it may be by hand. */
  let isAmidTyping = false;
  let isDown = false;
  /** The last key was the end of a scan. */
  let isAfterScan = false;
  /**
   * Later by most of each pause that the scan was held up for. All of it would make a scan of what a hand types after a
   * key for "00".
   */
  let firstKey = 0;
  let lastKey = 0;
  /** What came faster than any hand is no person's, and the rest of it may be held up. */
  const longestPause = () => {
    const isByScanner = goesOn && !isByHand && lastKey - firstKey < (typed.length - 1) * LEAST_BY_HAND_MS;
    return isByScanner ? LEAST_BEFORE_SCAN_MS : MOST_BETWEEN_KEYS_MS;
  };
  const before = new Map<TypedInto, string>();
  let early: EarlyKey | undefined;
  const remember = ({ target }: Event) => {
    if (isTypedInto(target) && !before.has(target)) before.set(target, target.value);
  };

  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp } = event;
    // A scanner presses Shift for capital letters.
    if (key === 'Shift' || scanEnds.has(event)) return;
    const pause = timeStamp - lastKey;
    const isSoon = pause < longestPause();
    if (isSoon && pause >= MOST_BETWEEN_KEYS_MS) firstKey += pause - MOST_BETWEEN_KEYS_MS;
    lastKey = timeStamp;
    // Many end with two keys, and the second would confirm what the first has left alone.
    if (isAfterScan && /^(Enter|Tab)$/.test(key) && pause < MOST_BETWEEN_KEYS_MS) return keepFromPage(event);
    isAfterScan = false;
    if (key.length === 1) {
      if (goesOn && isSoon) isByHand ||= isDown;
      else {
        isByHand = false;
        isAmidTyping = typed !== '' && pause < LEAST_BEFORE_SCAN_MS;
        early = isAmidTyping && typed.length === 1 ? { key: typed, before: new Map(before) } : undefined;
        typed = '';
        firstKey = timeStamp;
        before.clear();
      }
      goesOn = isDown = true;
      typed += key;
      const msPerKey = (timeStamp - firstKey) / (typed.length - 1);
      if (!isByHand && msPerKey < MOST_FOR_A_KEY_MS) amidScan.add(event);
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

interface Scan {
  code: string;
  isByHand: boolean;
  isAmidTyping: boolean;
  /** What stood in the fields that it was typed into. */
  before: ReadonlyMap<TypedInto, string>;
}

/** One that came by itself, shortly before a scan. */
interface EarlyKey extends Pick<Scan, 'before'> {
  key: string;
}

/** A radio link may hold up all but the first digit: it belongs to the scan if the screen wants that whole barcode. */
function withEarly(scan: Scan, early?: EarlyKey): Scan {
  // With a zero in front it would be the same barcode, and a typed 0 has its own meaning.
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
  // The focus has moved meanwhile, and only a part of it stands here.
  if (place === 'text' && elsewhere.length > 0) place = 'stray';
  if (place === 'typed') return;

  const replaced = (isTypedInto(target) && before.get(target)) || '';
  scanEnds.set(event, replaced);
  // A Tab leads from one text to the next, a scanner's too.
  if (place === 'text' && key === 'Tab') return;
  for (const [field, text] of place === 'stray' ? before : elsewhere) write(field, text);
  if (place === 'field' && isTypedInto(target)) write(target, withCode(target, replaced, code));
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
 * A field for barcodes with their Enter, one with a barcode on each line, one to search in, a text, a longer one, a
 * password, or none for words: a number, a date, a choice.
 */
type Kind = 'scans' | 'codes' | 'search' | 'text' | 'lines' | 'password' | 'other';

/**
 * What becomes of a text that came at the speed of a scanner: "typed" by a person after all, for the "field", a part of
 * its "text", or "stray".
 */
export function placeOfScan(
  code: string,
  kind: Kind,
  is: { isByHand?: boolean; isAmidTyping?: boolean; isKnown?: boolean; isWanted?: boolean } = {},
): 'typed' | 'field' | 'text' | 'stray' {
  // Whoever knows their password types it as fast as a scanner. Nobody types the number of a product so, and some
  // scanners press the next key before the last one is up.
  if (is.isByHand && kind !== 'other' && !/^\d{12,}$/.test(code)) return 'typed';
  const takesScans = kind === 'scans' || kind === 'codes';
  const isShortBarcode =
    !is.isByHand && !is.isAmidTyping && (is.isKnown || is.isWanted || (takesScans && code.length > 2));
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
  const isNumber = target.matches('[data-number], [inputmode=numeric], [inputmode=decimal]');
  if (!(target instanceof HTMLInputElement) || isNumber) return 'other';
  if (target.type === 'search' || target.type === 'password') return target.type;
  return /^(text|email|tel|url)$/.test(target.type) ? 'text' : 'other';
}

/** What was searched for gives way to the barcode, but not how many are wanted: "3*". */
function withCode(field: TypedInto, before: string, code: string): string {
  if (!(field instanceof HTMLTextAreaElement)) return (/^[\d.]+\*/.exec(before)?.[0] ?? '') + code;
  // All of it was marked, to be replaced.
  const kept = field.value === code ? '' : before.trim();
  return `${kept && `${kept}\n`}${code}\n`;
}

/** With what had stood in the field. */
const scanEnds = new WeakMap<Event, string>();

/** Whether an Enter was pressed by a scanner. */
export const isEndOfScan = (event: Event): boolean => scanEnds.has(event);

/** What a scan has taken the place of. */
export const replacedByScan = (event: Event): string => scanEnds.get(event) ?? '';

const amidScan = new WeakSet<Event>();

/** Whether a key came so soon after the last ones that it may belong to the same barcode. */
export const isAmidScan = (event: Event): boolean => amidScan.has(event);

/** Whether it ended a barcode. Words without a digit are those of a person in a hurry. */
export const hasScanned = (event: Event, text: string): boolean => isEndOfScan(event) && /^\S*\d\S*$/.test(text.trim());

function pressEnter(target: EventTarget | null, replaced: string) {
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  scanEnds.set(enter, replaced);
  target?.dispatchEvent(enter);
}

/** The owner of the field hears of it. */
function write(field: TypedInto, text: string) {
  const isNews = field.value !== text;
  // A half-typed date is empty, and still to be cleared.
  setValue(field, text);
  if (isNews) tellOwner(field);
}
