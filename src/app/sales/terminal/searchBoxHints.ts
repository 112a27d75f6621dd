import { type CartItem, formatQuantity, packStep, parseQuantityPrefix } from '../../../domain/sales/cart.ts';
import type { Catalogue } from './catalogue.ts';

/** A hint about text in the search box that is not a search, such as a quantity or an amount of cash. */
export interface SearchBoxHint {
  /** The message. Undefined if the text can be cleared without one. */
  says?: string;
  /**
   * Whether the refusal sound plays. After a scan it plays only for a quantity or weight that is still missing:
   * otherwise a cashier who doesn't look would think that the scan has failed, and scan again.
   */
  isHeard?: boolean;
  /** Whether the text and its search results stay, because the text may be the beginning of a name. */
  staysOpen?: boolean;
  /** Whether the quantity field of the line opens, because a touch screen has no keys for that. */
  opensQuantity?: boolean;
}

interface Till {
  /** The line that the keys act on. After a scan, it is the line of the scanned product. */
  line?: CartItem;
  /** Whether somebody typed the weight of the line. Otherwise its quantity of 1 is not a weight yet. */
  isWeightTyped?: boolean;
  /** Whether the text was already dealt with (`markSearchHandled`), so that it needs no hint. */
  isDone?: boolean;
  isByFinger?: boolean;
  catalogue: Pick<Catalogue, 'find' | 'scan'>;
}

/** Units that people type after a number out of habit. */
export const UNITS: readonly string[] = ['k', 'kg', 'kgs', 'kilo', 'kilos', 'g', 'pc', 'pcs'];

/**
 * Returns a hint for a quantity, a weight, an amount of cash, or a name that a scan has replaced. Undefined if the text
 * is a search or needs no hint.
 */
export function hintIfNoSearch(typed: string, endedBy: 'Enter' | 'scan', till: Till): SearchBoxHint | undefined {
  const text = typed.trim();
  const count = /^(\d{1,2})x?$/i.exec(text)?.[1];
  const number = count ?? /^\d{0,2}\.\d+$/.exec(text)?.[0];
  const { line } = till;
  if (!line) return count === undefined ? undefined : askHowMany(count, till);
  if (endedBy === 'scan') return atScan(text, number, line, till);
  if (isUnit(text)) return { says: isName(text, till) ? notInCartText(text) : undefined };
  if (isLikeCash(text)) return askForMoney(text, till);
  const quantity = line.allowFraction ? number : count;
  return quantity === undefined ? undefined : tellQuantity(quantity, line, till);
}

export const notInCartText = (text: string) => `Not in the cart: "${text.trim()}"`;

const isUnit = (text: string) => UNITS.includes(text.toLowerCase());

/**
 * Whether a number is a usual amount of cash: 100 to 990 in tens, or 1000 to 9900 in hundreds. Other numbers of four
 * digits are searched for, because they may be the end of a barcode.
 */
const isLikeCash = (text: string) => /^[1-9]\d0{1,2}$/.test(text);

/** Whether a unit is the beginning of a product's name, as "kilo" may be. */
const isName = (text: string, { isDone, catalogue }: Till) =>
  !isDone &&
  text.length > 1 &&
  catalogue.find(text).some(({ name }) => name.toLowerCase().startsWith(text.toLowerCase()));

/** The hint for a number that was typed while the cart is empty. */
function askHowMany(count: string, { isByFinger }: Till): SearchBoxHint {
  const says = `Add the product, then ${change(count, isByFinger)}. Or type its full name.`;
  return { says, isHeard: true, staysOpen: true };
}

function askForMoney(text: string, { isByFinger }: Till): SearchBoxHint {
  const says = `For cash, ${pay(isByFinger)} and type ${text}. For a product, type its full name.`;
  return { says, isHeard: true, staysOpen: true };
}

/** Says how to change the quantity of the line to the typed number, or how to add another pack with its own weight. */
function tellQuantity(
  number: string,
  { name, qty, allowFraction }: CartItem,
  { isWeightTyped, isByFinger }: Till,
): SearchBoxHint {
  const isWeighed = allowFraction && (qty !== 1 || isWeightTyped);
  const correct = isByFinger ? 'tap it' : `press Enter, ${number}, Enter`;
  const says = isWeighed
    ? `For another pack, add ${name} again first. To correct ${formatQuantity(qty)}, ${correct}.`
    : `For ${number} × ${name}, ${change(number, isByFinger)}.`;
  return {
    says: /^[25]0$/.test(number) ? `${says} For cash, ${pay(isByFinger)} first.` : says,
    isHeard: true,
    opensQuantity: isByFinger && !isWeighed,
  };
}

/**
 * The hint for a text that a scan has replaced. A number without a "*" never multiplies the scanned product, because it
 * may belong to the line before, or be the first digits of an interrupted barcode.
 */
function atScan(text: string, number: string | undefined, line: CartItem, till: Till): SearchBoxHint | undefined {
  const { isByFinger, catalogue } = till;
  const { name, qty, allowFraction, productId } = line;
  const { term } = parseQuantityPrefix(text);
  if (!term || /^(0*1?|\d{4,})$/.test(number ?? text) || (isUnit(text) && !isName(text, till))) return undefined;

  const found = catalogue.find(term);
  const isFound = found.some(({ id }) => id === productId);
  // A name without results was perhaps misspelt, and the scan has added the product that was meant. A number such as
  // "100" is not a name.
  const isUnknown = found.length === 0;
  if (number === undefined) {
    return isFound || (isUnknown && /\D/.test(text)) ? undefined : { says: notInCartText(text) };
  }
  if (allowFraction) return { says: `${notInCartText(text)}. Type the weight of ${name}.`, isHeard: true };
  if (number.includes('.') && !packStep(line)) return isFound ? undefined : { says: notInCartText(text) };

  const wanted = formatQuantity(qty - 1 + Number(number));
  const ofOther = (catalogue.scan(term)?.product.id ?? productId) !== productId;
  const says = ofOther
    ? `${notInCartText(text)}. For ${wanted} × ${name}, ${change(wanted, isByFinger)}.`
    : `${formatQuantity(qty)} × ${name} in the cart. For ${wanted}, ${change(wanted, isByFinger)}.`;
  return { says, isHeard: true, opensQuantity: isByFinger };
}

// On a touch screen, texts don't name keys.
const change = (number: string, isByFinger?: boolean) =>
  isByFinger ? 'change its quantity' : `press Enter, ${number}, Enter`;
const pay = (isByFinger?: boolean) => (isByFinger ? 'open the payment' : 'press F10');
