/** The width and the least height of a card, in pixels, for finding a place for it. */
const CARD = { width: 320, height: 220 };
/** The space between the card and the edges of the window. */
const MARGIN = 16;
/** The space between the card and the explained element, with the ring around that. */
const GAP = 18;

type Target = Pick<DOMRect, 'top' | 'bottom' | 'left'>;

/** Places the card below its target if there is room, else above it or over it. */
export function placeCard(
  target: Target,
  window: { width: number; height: number },
  cardHeight = 0,
): { top: number; left: number } {
  const height = Math.max(cardHeight, CARD.height);
  const fitsBelow = window.height - target.bottom > height + GAP;
  const top = fitsBelow ? target.bottom + GAP : target.top - height - GAP;
  return {
    top: Math.min(Math.max(top, MARGIN), Math.max(MARGIN, window.height - height - MARGIN)),
    left: Math.max(0, Math.min(Math.max(target.left, MARGIN), window.width - CARD.width - MARGIN)),
  };
}
