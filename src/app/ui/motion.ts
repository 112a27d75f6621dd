/** How a list moves to what was chosen: a script's own "smooth" would overrule the wish for less motion. */
export function scrolling(): ScrollBehavior {
  return matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
}

/** As the `ref` of what has just appeared and is to be read: `<p ref={intoSight}>` */
export function intoSight(element: HTMLElement | null) {
  element?.scrollIntoView({ block: 'nearest' });
}
