/** How a list moves to what was chosen: a script's own "smooth" would overrule the wish for less motion. */
export function scrolling(): ScrollBehavior {
  return matchMedia('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
}
