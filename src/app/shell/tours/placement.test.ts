import { expect, test } from 'vitest';
import { placeCard } from './placement.ts';

const desktop = { width: 1366, height: 768 };
const button = (top: number, left: number) => ({ top, bottom: top + 40, left });

test.each([
  ['below an element near the top', button(100, 300), desktop, 0, { top: 158, left: 300 }],
  ['above an element near the bottom', button(578, 300), desktop, 0, { top: 340, left: 300 }],
  ['inside the window beside a long list', { top: 90, bottom: 760, left: 4 }, desktop, 0, { top: 16, left: 16 }],
  ['left of the right edge', button(100, 1300), desktop, 0, { top: 158, left: 1030 }],
  ['above, when its own text is too long to go below', button(480, 300), desktop, 300, { top: 162, left: 300 }],
  ['as far left as a narrow phone needs', button(100, 200), { width: 340, height: 600 }, 0, { top: 158, left: 4 }],
  ['inside the narrowest window', button(100, 200), { width: 320, height: 600 }, 0, { top: 158, left: 0 }],
])('the card stands %s', (_, target, window, height, place) => {
  expect(placeCard(target, window, height)).toEqual(place);
});
