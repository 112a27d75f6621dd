import font from '../fonts/pictograms.woff2';
import { readAsDataUrl } from '../ui/shrinkPicture.ts';

/** Emoji such as "🍾" and "⚠️". Thermal printers need outlines, because coloured emoji print as black blots. */
export const emojiPattern = /\p{Emoji_Presentation}|\p{Emoji}\uFE0F/gu;

/**
 * Adds the font with outlined emoji to a document that has any. Call this only when printing, because documents are
 * also stored and synced to phones, where the font would waste space.
 */
export async function withEmojiFont(html: string): Promise<string> {
  if (html.search(emojiPattern) < 0) return html;
  try {
    const response = await fetch(font, { signal: AbortSignal.timeout(PATIENCE_MS) });
    const file = await readAsDataUrl(await response.blob());
    // Add only these characters to the first font of the document. If the space were among them, all texts would move.
    const faces = [400, 700].map(
      (weight) =>
        `@font-face { font-family: Peso; font-weight: ${weight}; src: url(${file}); unicode-range: U+2100-1FFFF; }`,
    );
    return html.replace('</head>', `<style>${faces.join('\n')}</style></head>`);
  } catch {
    // Print without this font rather than not at all.
    return html;
  }
}

const PATIENCE_MS = 2_000;
