// This is a file of its own so that setting the width does not load the fonts for printing.
import type { Roll } from './paper.ts';

let roll: Roll = 58;

/** The width of the shop's receipt paper, which all receipts use by default. */
export function shopRoll(): Roll {
  return roll;
}

/** Sets the width of the receipt paper: 80 for "80", else 58. */
export function setShopRoll(paperWidth: string) {
  roll = paperWidth === '80' ? 80 : 58;
}
