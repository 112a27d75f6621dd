import pictograms from '../fonts/pictograms.woff2';

/** Loads the emoji font of `EmojiText` early, because the connection may be lost before the first emoji is shown. */
export function preloadEmojiFont() {
  document.fonts.load('1em Outlines').catch(() => undefined);
}

/**
 * Adds our emoji font for texts outside of `EmojiText`, such as select boxes and typed names, but only if the device
 * has no coloured emoji. Other devices use their own there. CSS alone can't do this: the emoji fonts of many phones
 * have no name that could be listed before ours.
 */
export function addMissingEmojiFont() {
  const pen = document.createElement('canvas').getContext('2d');
  pen?.fillText('📱', 0, 10);
  // Without an emoji font the browser draws a black box. Emoji have colours.
  const isColoured = pen?.getImageData(0, 0, 10, 10).data.some((value, at) => at % 4 < 3 && value > 0);
  if (isColoured) return;
  document.fonts.add(new FontFace('Pictograms', `url(${pictograms})`, { weight: '100 900', display: 'swap' }));
}
