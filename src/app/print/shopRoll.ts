// By itself, for it is set before anything is printed: the fonts of the papers come later.
import type { Roll } from './paper.ts';

let roll: Roll = 58;

/** What the shop's printers take: all that goes on a roll is as wide, unless it is told otherwise. */
export function shopRoll(): Roll {
  return roll;
}

/** "80", or else 58. */
export function setShopRoll(paperWidth: string) {
  roll = paperWidth === '80' ? 80 : 58;
}
