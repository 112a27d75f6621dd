import { readdirSync, readFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { expect, test } from 'vitest';

const sources = new URL('../..', import.meta.url);
const texts = readdirSync(sources, { encoding: 'utf8', recursive: true })
  .filter((name) => /\.tsx?$/.test(name) && !name.includes('.test.'))
  .map((name) => readFileSync(new URL(name, sources), 'utf8'));

// If this fails for a new emoji, make the font again from Noto Emoji (SIL Open Font License). On Debian:
//
//     sudo apt install fonttools python3-brotli
//     npm pack @fontsource/noto-emoji && tar xf fontsource-noto-emoji-*.tgz
//     pyftsubset package/files/noto-emoji-emoji-400-normal.woff2 --flavor=woff2 --name-IDs='*' \
//       --text-file=<(grep -rIhoP '[^\x00-\xFF]' src) --output-file=src/app/fonts/pictograms.woff2
//
// In Noto Emoji, arrows and ⏹ are white signs in a black block. This script draws them without the block:
//
//     from fontTools.ttLib import TTFont
//     path = 'src/app/fonts/pictograms.woff2'
//     font = TTFont(path)
//     for sign in '↕↩⬇🔁🔄⏹':
//         name = font.getBestCmap()[ord(sign)]
//         glyph, (width, _) = font['glyf'][name], font['hmtx'][name]
//         for at, (x, y) in enumerate(glyph.coordinates):
//             scale = 1.3 if at > glyph.endPtsOfContours[0] else 0.75 if sign == '⏹' else 0
//             glyph.coordinates[at] = 1300 + scale * (x - 1300), 700 + scale * (y - 700)
//         glyph.coordinates.toInt()
//         glyph.recalcBounds(font['glyf'])
//         font['hmtx'][name] = width, glyph.xMin
//     font.save(path)
test('the font has every emoji in the source code', async () => {
  const signs = [...new Set(texts.join().match(/(?![\0-\xFF])\p{Emoji}/gu))];
  const font = readFileSync(new URL('../fonts/pictograms.woff2', import.meta.url), 'base64');
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
  const page = await browser.newPage();
  const missing = await page.evaluate(
    async ({ signs, font }) => {
      document.fonts.add(await new FontFace('Pictograms', `url(data:font/woff2;base64,${font})`).load());
      const pen = document.createElement('canvas').getContext('2d')!;
      const draw = (sign: string, family: string) => {
        pen.clearRect(0, 0, 300, 150);
        pen.font = `20px ${family}`;
        pen.fillText(sign, 0, 20);
        return pen.canvas.toDataURL();
      };
      const box = draw('\uE000', 'Pictograms');
      // An emoji is missing if it looks like the box for unknown characters, or as in the default font.
      return signs.filter((sign) => [box, draw(sign, 'sans-serif')].includes(draw(sign, 'Pictograms')));
    },
    { signs, font },
  );
  await browser.close();
  expect(missing).toEqual([]);
});
