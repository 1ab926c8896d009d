// Generates the images of the emoji panel: a sprite sheet of all emoji for browsers, which load, decode and
// draw it much faster than hundreds of files, and the logo of the GIF service. The output is committed.
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-panel.mjs
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { ALL_EMOJIS } from '../../src/features/emoji/emoji-table.ts';
import { drawingOf, svg } from './drawings.mjs';

const SIZE = 64;
const COLUMNS = 20;
const root = path.resolve(import.meta.dirname, '../..');
const pictures = path.join(root, 'assets/panel');
mkdirSync(pictures, { recursive: true });

const emojis = [...new Set(ALL_EMOJIS.map(({ emoji }) => emoji))];
const cells = await Promise.all(
  emojis.map(async (emoji, index) => ({
    input: await sharp(svg(SIZE, SIZE, drawingOf(emoji), '0 0 128 128'))
      .png()
      .toBuffer(),
    left: (index % COLUMNS) * SIZE,
    top: Math.floor(index / COLUMNS) * SIZE,
  })),
);
const rows = Math.ceil(emojis.length / COLUMNS);
await sharp({
  create: { width: COLUMNS * SIZE, height: rows * SIZE, channels: 4, background: '#0000' },
})
  .composite(cells)
  .webp({ quality: 80, effort: 6 })
  .toFile(path.join(pictures, 'emoji.webp'));

const lines = Array.from(
  { length: rows },
  (_, row) => `  ${emojis.slice(row * COLUMNS, (row + 1) * COLUMNS).join(' ')}\n`,
);
writeFileSync(
  path.join(root, 'src/features/emoji/panel/emoji-sprite-sheet.ts'),
  `/** Made by scripts/generate-assets/make-panel.mjs: one picture, and the rows of emoji in it. */
export const EMOJI_SHEET: { uri: string } = require('../../../../assets/panel/emoji.webp');

export const SHEET_COLUMNS = ${COLUMNS};
export const SHEET_ROWS = ${rows};
export const SHEET_EMOJIS = \`
${lines.join('')}\`;
`,
);

const mark = `<defs><linearGradient id="fill" x2="1" y2="1"><stop stop-color="#ff5ea8"/><stop offset="1" stop-color="#7a5cff"/></linearGradient></defs>
<rect width="56" height="56" fill="url(#fill)"/>
<path d="M21 16v24l20-12Z" fill="#fff" stroke="#fff" stroke-width="4" stroke-linejoin="round"/>`;
await sharp(svg(56, 56, mark))
  .png()
  .toFile(path.join(pictures, 'gifs-logo.png'));
