/** The scroll behaviour for scripts: smooth, unless the person has asked their system for less motion. */
export function scrollBehavior(): ScrollBehavior {
  return matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
}

/** Scrolls an element into view when it appears: `<p ref={intoSight}>` */
export function intoSight(element: HTMLElement | null) {
  element?.scrollIntoView({ block: 'nearest' });
}
