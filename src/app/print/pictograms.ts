import font from '../fonts/pictograms.woff2';
import { readAsDataUrl } from '../ui/shrinkPicture.ts';

/** Signs that fonts draw in colours, as "🍾" and "⚠️". On a thermal printer only their outline can be read. */
export const pictograms = /\p{Emoji_Presentation}|\p{Emoji}\uFE0F/gu;

/**
 * The document with the outlines of the shop's own pictograms, if it has any. Only on the way to the printer: documents
 * are kept, and travel to phones.
 */
export async function withPictograms(html: string): Promise<string> {
  if (html.search(pictograms) < 0) return html;
  try {
    const response = await fetch(font, { signal: AbortSignal.timeout(PATIENCE_MS) });
    const file = await readAsDataUrl(await response.blob());
    // More signs of the font that stands first in every document. With the blank among them it would move all lines.
    const faces = [400, 700].map(
      (weight) =>
        `@font-face { font-family: Peso; font-weight: ${weight}; src: url(${file}); unicode-range: U+2100-1FFFF; }`,
    );
    return html.replace('</head>', `<style>${faces.join('\n')}</style></head>`);
  } catch {
    // A receipt without its pictograms is better than none.
    return html;
  }
}

const PATIENCE_MS = 2_000;
