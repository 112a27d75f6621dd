import { type CartItem, formatQuantity, packStep, parseQuantityPrefix } from '../../../domain/sales/cart.ts';
import type { Catalogue } from './catalogue.ts';

/** What the till says to a text in the search box that is no search, and what comes of it. */
export interface Answer {
  /** Missing where nothing is lost. */
  says?: string;
  /**
   * The refusal sound, for a number that the cashier still has to type elsewhere. A text that is only lost makes no sound: a
   * cashier who doesn't look would think that the scan did not count, and scan again.
   */
  isHeard?: boolean;
  /** It may be the beginning of a name: it stays, with the products that it finds. */
  staysOpen?: boolean;
  /** A finger has no key that leads to the quantity of pieces. */
  opensQuantity?: boolean;
}

interface Till {
  /** The line that the keys act on; after a scan that of what was scanned. */
  line?: CartItem;
  /** A 1 that nobody typed is no weight. */
  isWeightTyped?: boolean;
  /** Nothing is lost when the text goes. */
  isDone?: boolean;
  isByFinger?: boolean;
  catalogue: Pick<Catalogue, 'find' | 'scan'>;
}

/** People type them behind a number out of habit. */
export const UNITS: readonly string[] = ['k', 'kg', 'kgs', 'kilo', 'kilos', 'g', 'pc', 'pcs'];

/** Answers a quantity, a weight, the customer's money, or a name that a scan has taken the place of. */
export function answerNoSearch(typed: string, endedBy: 'Enter' | 'scan', till: Till): Answer | undefined {
  const text = typed.trim();
  const count = /^(\d{1,2})x?$/i.exec(text)?.[1];
  const number = count ?? /^\d{0,2}\.\d+$/.exec(text)?.[0];
  const { line } = till;
  if (!line) return count === undefined ? undefined : askHowMany(count, till);
  if (endedBy === 'scan') return atScan(text, number, line, till);
  if (isUnit(text)) return { says: isName(text, till) ? notInCart(text) : undefined };
  if (/^([125]00|1000)$/.test(text)) return askForMoney(text, till);
  const quantity = line.allowFraction ? number : count;
  return quantity === undefined ? undefined : tellQuantity(quantity, line, till);
}

export const notInCart = (text: string) => `Not in the cart: "${text.trim()}"`;

const isUnit = (text: string) => UNITS.includes(text.toLowerCase());

/** By itself "kilo" may be the beginning of one. */
const isName = (text: string, { isDone, catalogue }: Till) =>
  !isDone &&
  text.length > 1 &&
  catalogue.find(text).some(({ name }) => name.toLowerCase().startsWith(text.toLowerCase()));

/** There is nothing yet that it could be for. */
function askHowMany(count: string, { isByFinger }: Till): Answer {
  const says = `Add the product, then ${change(count, isByFinger)}. Or type its full name.`;
  return { says, isHeard: true, staysOpen: true };
}

function askForMoney(text: string, { isByFinger }: Till): Answer {
  const says = `For cash, ${pay(isByFinger)} and type ${text}. For a product, type its full name.`;
  return { says, isHeard: true, staysOpen: true };
}

/** How a line gets the quantity that was typed too early, or the next pack its own. */
function tellQuantity(
  number: string,
  { name, qty, allowFraction }: CartItem,
  { isWeightTyped, isByFinger }: Till,
): Answer {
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

/** A number may belong to the line before, or be the first digits of a torn barcode: it never multiplies what is scanned. */
function atScan(text: string, number: string | undefined, line: CartItem, till: Till): Answer | undefined {
  const { isByFinger, catalogue } = till;
  const { name, qty, allowFraction, productId } = line;
  const { term } = parseQuantityPrefix(text);
  if (!term || /^(0*1?|\d{4,})$/.test(number ?? text) || (isUnit(text) && !isName(text, till))) return undefined;

  const found = catalogue.find(term);
  const isFound = found.some(({ id }) => id === productId);
  // A name that nothing has was perhaps misspelt, and what was meant is in the cart now. "100" was none.
  const isUnknown = found.length === 0;
  if (number === undefined) {
    return isFound || (isUnknown && /\D/.test(text)) ? undefined : { says: notInCart(text) };
  }
  if (allowFraction) return { says: `${notInCart(text)}. Type the weight of ${name}.`, isHeard: true };
  if (number.includes('.') && !packStep(line)) return isFound ? undefined : { says: notInCart(text) };

  const wanted = formatQuantity(qty - 1 + Number(number));
  const ofOther = (catalogue.scan(term)?.product.id ?? productId) !== productId;
  const says = ofOther
    ? `${notInCart(text)}. For ${wanted} × ${name}, ${change(wanted, isByFinger)}.`
    : `${formatQuantity(qty)} × ${name} in the cart. For ${wanted}, ${change(wanted, isByFinger)}.`;
  return { says, isHeard: true, opensQuantity: isByFinger };
}

// A finger reads no names of keys.
const change = (number: string, isByFinger?: boolean) =>
  isByFinger ? 'change its quantity' : `press Enter, ${number}, Enter`;
const pay = (isByFinger?: boolean) => (isByFinger ? 'open the payment' : 'press F10');
