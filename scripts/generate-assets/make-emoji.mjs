// Generates the static images of the emoji that the app draws itself, and their lookup table. The output is
// committed.
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-emoji.mjs
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { ALL_EMOJIS } from '../../src/features/emoji/emoji-table.ts';
import { NOTO_ANIMATION_DURATIONS } from '../../src/features/emoji/noto-animations.ts';
import { codesOf, drawingOf, svg } from './drawings.mjs';

const SIZE = 128;
const root = path.resolve(import.meta.dirname, '../..');
const target = path.join(root, 'assets/emoji');

const emojis = [
  ...new Set([...Object.keys(NOTO_ANIMATION_DURATIONS), ...ALL_EMOJIS.map(({ emoji }) => emoji)]),
];

rmSync(target, { recursive: true, force: true });
mkdirSync(target, { recursive: true });
for (const emoji of emojis) {
  await sharp(svg(SIZE, SIZE, drawingOf(emoji), '0 0 128 128'))
    .webp({ quality: 80, effort: 6 })
    .toFile(path.join(target, `${codesOf(emoji).join('_')}.webp`));
}
const lines = emojis.map(
  (emoji) => `  '${emoji}': require('../../../assets/emoji/${codesOf(emoji).join('_')}.webp'),\n`,
);
writeFileSync(
  path.join(root, 'src/features/emoji/noto-images.ts'),
  `/** Made by scripts/generate-assets/make-emoji.mjs. */
export const LOCAL_NOTO_EMOJI: Readonly<Record<string, number>> = {
${lines.join('')}};
`,
);
