// Generates the reaction animations from static Noto emoji, and their lookup table. The output is committed.
// Pass emoji as arguments to generate only those.
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-reactions.mjs
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import { REACTION_EMOJIS } from '../../src/features/emoji/reactions/reaction-emojis.ts';
import { codesOf, svg } from './drawings.mjs';
import { FACES } from './reactions/faces.mjs';
import { FIRE_BURST } from './reactions/fire-burst.mjs';
import { HANDS } from './reactions/hands.mjs';
import { stage } from './reactions/stage.mjs';
import { THINGS } from './reactions/things.mjs';

const SCENES = { ...FACES, ...HANDS, ...THINGS };
const SIZE = 80;
const FRAME_MS = 50;
/** Pause before a looping animation starts again. */
const PAUSE_MS = 1200;
const CONCURRENCY = 3;
/** Leaves a margin around the drawing, so that no motion is clipped. */
const BOX = '-12 -12 152 152';

const root = path.resolve(import.meta.dirname, '../..');
const folder = path.join(root, 'assets/reactions');

/** Renders each distinct frame once; a pause costs nothing. */
async function drawFrames(draw, ms, size, box) {
  const count = Math.round(ms / FRAME_MS);
  const drawings = Array.from({ length: count }, (_, index) => draw(index / (count - 1)));
  const renderedFrames = new Map();
  for (const drawing of new Set(drawings))
    renderedFrames.set(
      drawing,
      await sharp(svg(size, size, drawing, box))
        .png()
        .toBuffer(),
    );
  return drawings.map((drawing) => renderedFrames.get(drawing));
}

async function writeAnimation(file, frames, ms, { loop, pause = 0, alphaQuality = 15 }) {
  const delay = frames.map(() => FRAME_MS);
  delay[delay.length - 1] = ms - FRAME_MS * (frames.length - 1) + pause;
  await sharp(frames, { join: { animated: true } })
    .webp({ quality: 50, alphaQuality, effort: 6, loop, delay })
    .toFile(path.join(folder, file));
}

const getFileName = (emoji) => codesOf(emoji).join('_');

async function makeReaction(emoji) {
  const { ms, ...scene } = SCENES[emoji];
  const frames = await drawFrames(await stage(emoji, scene), ms, SIZE, BOX);
  await writeAnimation(`animated/${getFileName(emoji)}-menu.webp`, frames, ms, { loop: 0, pause: PAUSE_MS });
  await writeAnimation(`animated/${getFileName(emoji)}-pill.webp`, frames, ms, { loop: 1 });
}

const FIRE_MS = 2970;
const FIRE_BURST_MS = 1440;

async function makeFire() {
  const frames = await drawFrames(await stage('🔥', SCENES['🔥']), FIRE_MS, SIZE, BOX);
  await writeAnimation('fire-emoji.webp', frames, FIRE_MS, { loop: 0 });
  await writeAnimation('fire-emoji-once.webp', frames, FIRE_MS, { loop: 1 });
  const overlay = await drawFrames(FIRE_BURST, FIRE_BURST_MS, 210, '0 0 140 140');
  await writeAnimation('fire-reaction.webp', overlay, FIRE_BURST_MS, { loop: 1, alphaQuality: 70 });
}

function writeTable() {
  const source = (file) => `require('../../../../assets/reactions/${file}.webp')`;
  const lines = REACTION_EMOJIS.map(
    (emoji) => `  '${emoji}': {
    menu: ${source(`animated/${getFileName(emoji)}-menu`)},
    pill: ${source(`animated/${getFileName(emoji)}-pill`)},
    durationMs: ${SCENES[emoji].ms},
  },
`,
  );
  writeFileSync(
    path.join(root, 'src/features/emoji/reactions/reaction-images.ts'),
    `/** Made by scripts/generate-assets/make-reactions.mjs. */
export type AnimatedReactionImages = { menu: number; pill: number; durationMs: number };

export type ReactionEffectSpec = {
  emoji: number;
  menuEmoji: number;
  emojiDurationMs: number;
  /** Plays over the pill. */
  effect: number;
  effectDurationMs: number;
  effectSize?: number;
};

export const REACTION_EFFECTS: Readonly<Record<string, ReactionEffectSpec>> = {
  '🔥': {
    emoji: ${source('fire-emoji-once')},
    menuEmoji: ${source('fire-emoji')},
    emojiDurationMs: ${FIRE_MS},
    effect: ${source('fire-reaction')},
    effectDurationMs: ${FIRE_BURST_MS},
    effectSize: 140,
  },
};

export const REACTION_ANIMATED_EMOJI: Readonly<Record<string, AnimatedReactionImages>> = {
${lines.join('')}};
`,
  );
}

const requestedEmojis = process.argv.slice(2);
if (!requestedEmojis.length) rmSync(folder, { recursive: true, force: true });
mkdirSync(path.join(folder, 'animated'), { recursive: true });
const remaining = requestedEmojis.length ? requestedEmojis : [...REACTION_EMOJIS];
if (remaining.includes('🔥')) await makeFire();
await Promise.all(
  Array.from({ length: CONCURRENCY }, async () => {
    for (let emoji = remaining.shift(); emoji; emoji = remaining.shift()) await makeReaction(emoji);
  }),
);
writeTable();
