import pictograms from '../fonts/pictograms.woff2';

/** Fetches the outlines of `Text` before one is shown: by then the connection may be gone. */
export function fetchOutlines() {
  document.fonts.load('1em Outlines').catch(() => undefined);
}

/**
 * A computer without a font for pictograms, as a new Debian, gets outlines in select boxes and names too. All others go on
 * drawing their own there, in colours: on many phones that font has no name that a style could ask for.
 */
export function completePictograms() {
  const pen = document.createElement('canvas').getContext('2d');
  pen?.fillText('📱', 0, 10);
  // What is drawn in black here is the box for a missing sign.
  const isColoured = pen?.getImageData(0, 0, 10, 10).data.some((value, at) => at % 4 < 3 && value > 0);
  if (isColoured) return;
  document.fonts.add(new FontFace('Pictograms', `url(${pictograms})`, { weight: '100 900', display: 'swap' }));
}
