/** The card of a step stands beside what it explains, as if it were at least this high. */
const CARD = { width: 320, height: 220 };
/** Between the card and the edges of the window. */
const MARGIN = 16;
/** Between the card and what it explains: the ring around that, and a little air. */
const GAP = 18;

type Target = Pick<DOMRect, 'top' | 'bottom' | 'left'>;

/** Below its target where there is room, else above it, and always within the window. */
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
    left: Math.min(Math.max(target.left, MARGIN), window.width - CARD.width - MARGIN),
  };
}
