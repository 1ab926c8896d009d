// Generates the animated emoji, stickers and GIFs of the local server from static Noto emoji. The output is
// committed.
//
//   npm install --prefix scripts/generate-assets && node scripts/generate-assets/make-animated.mjs
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import sharp from 'sharp';
import { ANIMATIONS } from './animations.mjs';
import { bump, getCodePoints, getDrawing, listMoments, svg, transform, wave } from './drawings.mjs';

const target = path.resolve(import.meta.dirname, '../../server/demo/animated');
const FRAME_MS = 60;

/** Transforms of a 128-unit drawing by progress from 0 to 1, around its centre unless `pivot` is set. */
const MOTIONS = {
  beat: (t) => ({ scale: 1 + 0.16 * bump(t * 2) + 0.08 * bump(t * 2 - 0.3) }),
  nod: (t) => ({ y: 7 * wave(t, 2), rotate: 5 * wave(t) }),
  laugh: (t) => ({ y: -5 * Math.abs(wave(t, 2)), rotate: 13 * wave(t) }),
  greet: (t) => ({ rotate: 22 * wave(t, 2), pivot: [84, 108] }),
  flicker: (t) => ({
    scaleY: 1 + 0.08 * wave(t, 2),
    scaleX: 1 - 0.05 * wave(t, 2),
    rotate: 3 * wave(t),
    pivot: [64, 118],
  }),
  rise: (t) => ({ y: -14 * bump(t), rotate: -12 * bump(t), scale: 1 + 0.08 * bump(t) }),
  clap: (t) => ({ scaleX: 1 - 0.16 * bump(t * 3), rotate: 4 * wave(t, 3) }),
  fly: (t) => ({ x: 90 * ((t + 0.5) % 1) - 45, y: 45 - 90 * ((t + 0.5) % 1) }),
  spin: (t) => ({ rotate: 360 * t, scale: 1 + 0.08 * wave(t, 2) }),
  sway: (t) => ({ rotate: 9 * wave(t), pivot: [64, 120] }),
  sob: (t) => ({ y: 3 * wave(t, 4), scaleY: 1 - 0.03 * wave(t, 4) }),
  burst: (t) => ({ scale: 0.82 + 0.22 * bump(t * 1.2), rotate: 6 * wave(t, 2) }),
};

/** For emoji: they start at their static size, and only the rocket leaves its square. */
const EMOJI_MOTIONS = {
  ...MOTIONS,
  beat: (t) => ({ scale: 1 - 0.16 * bump(t * 2) }),
  greet: (t) => ({ rotate: 18 * wave(t, 2), scale: 1 - 0.14 * Math.abs(wave(t, 2)), pivot: [70, 80] }),
  flicker: (t) => ({ scaleY: 1 - 0.14 * bump(t * 2), rotate: 3 * wave(t), pivot: [64, 118] }),
  rise: (t) => ({ y: -6 * bump(t), rotate: -14 * bump(t), scale: 1 - 0.12 * bump(t) }),
  spin: (t) => ({ rotate: 360 * t, scale: 1 - 0.1 * bump(t / 2) }),
  burst: (t) => ({ scale: 1 - 0.2 * Math.abs(wave(t)), rotate: 6 * wave(t, 2) }),
};

async function writeAnimation(file, frames, options) {
  const images = await Promise.all(frames.map((frame) => sharp(frame).png().toBuffer()));
  await sharp(images, { join: { animated: true } })
    .webp({ effort: 6, loop: 0, delay: frames.map(() => FRAME_MS), ...options })
    .toFile(path.join(target, file));
}

const EMOJI_SIZE = 208;

const drawEmojiFrames = (emoji, motion) =>
  listMoments(16).map((t) =>
    svg(EMOJI_SIZE, EMOJI_SIZE, transform(getDrawing(emoji), EMOJI_MOTIONS[motion](t)), '0 0 128 128'),
  );

/** Emoji, motion, search terms. */
const EMOJI = [
  ['😀', 'nod', 'привет hello улыбка smile'],
  ['😂', 'laugh', 'смех лол lol смешно'],
  ['😍', 'beat', 'люблю love красота'],
  ['😭', 'sob', 'плачу cry грустно sad'],
  ['❤️', 'beat', 'сердце heart люблю love'],
  ['🔥', 'flicker', 'огонь fire круто'],
  ['👍', 'rise', 'да yes хорошо ok'],
  ['👏', 'clap', 'браво bravo clap'],
  ['👋', 'greet', 'привет пока hello bye'],
  ['🎉', 'burst', 'праздник party ура'],
  ['🚀', 'fly', 'поехали go ракета rocket'],
  ['⭐', 'spin', 'звезда star'],
];

/** Each pack's title and stickers: drawing, caption, decoration, matching emoji. */
const PACKS = [
  {
    title: 'Лесная компания',
    stickers: [
      ['🦊', 'Привет!', '👋', '👋🦊'],
      ['🐻', 'Обнимаю', '❤️', '🤗❤️🐻'],
      ['🐰', 'Бегу-бегу', '💨', '🏃🐰'],
      ['🦉', 'Хм…', '💡', '🤔🦉'],
      ['🐸', 'Ква!', '💧', '🐸😜'],
      ['🦔', 'Колючее утро', '☕', '☕🦔😴'],
      ['🐿️', 'Запасаюсь', '🌰', '🐿️😋'],
      ['🐺', 'Уууу!', '🌙', '🐺🌙'],
    ],
  },
  {
    title: 'В поход',
    stickers: [
      ['🎒', 'Я готов', '✅', '🎒👍'],
      ['⛺', 'Дома', '✨', '⛺😴'],
      ['🥾', 'Ещё чуть-чуть', '🏔️', '🥾🏔️💪'],
      ['🫖', 'Чай готов!', '🍪', '☕🫖'],
      ['🗺️', 'Мы где?', '❓', '🗺️🤔❓'],
      ['🌧️', 'Опять дождь', '☂️', '🌧️😢'],
      ['🚲', 'Догоняй!', '💨', '🚲🚀'],
      ['🔥', 'К костру!', '🎸', '🔥🎸🎉'],
    ],
  },
];

/** Draws a sticker with a white outline, like a printed one. */
async function writeSticker(file, [emoji, caption, decoration]) {
  const drawing = `<g transform="translate(76 26) scale(2.8)">${getDrawing(emoji)}</g><g transform="translate(352 26) rotate(14) scale(1)">${getDrawing(decoration)}</g>`;
  const text = (attributes) =>
    `<text x="256" y="468" font-family="DejaVu Sans" font-weight="bold" font-size="${caption.length > 10 ? 46 : 58}" text-anchor="middle" ${attributes}>${caption}</text>`;
  const silhouette = await sharp(svg(512, 512, drawing + text('fill="#000" stroke="#000" stroke-width="10"')))
    .extractChannel('alpha')
    .blur(5)
    .threshold(20)
    .toBuffer();
  const outline = await sharp({ create: { width: 512, height: 512, channels: 3, background: '#fff' } })
    .joinChannel(silhouette)
    .png()
    .toBuffer();
  await sharp(outline)
    .composite([{ input: svg(512, 512, drawing + text('fill="#2b3a42"')) }])
    .webp({ quality: 82, alphaQuality: 90, effort: 6 })
    .toFile(path.join(target, file));
}

/** Name, search terms, drawing, motion, background colours, emoji that rain in the background. */
const GIFS = [
  ['Привет', 'привет hello hi здравствуй', '🐱', 'greet', ['#ffd9a0', '#ff9f80'], '👋'],
  ['Смех', 'смех лол lol haha смешно', '🤣', 'laugh', ['#fff3b0', '#ffc857'], '😂'],
  ['Люблю', 'люблю love сердце heart', '❤️', 'beat', ['#ffd1dc', '#ff8fab'], '💕'],
  ['Ура', 'ура hooray праздник party', '🥳', 'burst', ['#cdb4db', '#a2d2ff'], '🎉'],
  ['Огонь', 'огонь fire круто cool', '🔥', 'flicker', ['#3d2645', '#832161'], '✨'],
  ['Да', 'да yes хорошо ok ок', '👍', 'rise', ['#b7e4c7', '#52b788'], '✅'],
  ['Нет', 'нет no никогда', '🙅', 'sway', ['#ffccd5', '#ff758f'], '❌'],
  ['Спасибо', 'спасибо thanks thank you', '🙏', 'nod', ['#d8f3dc', '#95d5b2'], '🌸'],
  ['Аплодисменты', 'браво bravo аплодисменты clap', '👏', 'clap', ['#ffe5d9', '#ffb4a2'], '🌟'],
  ['Полетели', 'поехали go полетели летим', '🚀', 'fly', ['#10002b', '#3c096c'], '⭐'],
  ['Грущу', 'грустно sad плачу cry', '😭', 'sob', ['#caf0f8', '#90e0ef'], '💧'],
  ['Танцы', 'танцы dance музыка music', '💃', 'sway', ['#f72585', '#7209b7'], '🎵'],
  ['Спать', 'спать sleep ночь night', '😴', 'nod', ['#14213d', '#274c77'], '🌙'],
  ['Кофе', 'кофе coffee утро morning', '☕', 'sway', ['#ede0d4', '#b08968'], '🍩'],
  ['Пицца', 'пицца pizza еда food голод', '🍕', 'spin', ['#ffe8d6', '#ddbea9'], '🧀'],
  ['Работаю', 'работа work занят busy', '🐙', 'clap', ['#e0fbfc', '#98c1d9'], '💻'],
  ['Думаю', 'думаю think хм hmm', '🤔', 'nod', ['#fefae0', '#e9edc9'], '❓'],
  ['Шок', 'шок wow ого удивление', '😱', 'burst', ['#bde0fe', '#a2d2ff'], '⚡'],
  ['День рождения', 'день рождения birthday торт cake', '🎂', 'beat', ['#fcd5ce', '#f8edeb'], '🎈'],
  ['Пока', 'пока bye до свидания', '🐧', 'greet', ['#dee2ff', '#a8c5ff'], '❄️'],
];

async function writeGif(file, [, , emoji, motion, [top, bottom], rain], index) {
  const [width, height] = [
    [288, 216],
    [240, 240],
    [216, 272],
  ][index % 3];
  const [drawing, drop] = [getDrawing(emoji), getDrawing(rain)];
  const frames = listMoments(14).map((t) => {
    const drops = Array.from({ length: 7 }, (_, number) => {
      const fall = (t + number * 0.37) % 1;
      const x = ((number * 67) % width) - 10;
      return `<g opacity=".55" transform="translate(${x} ${fall * (height + 40) - 40}) rotate(${number * 31}) scale(.2)">${drop}</g>`;
    });
    const size = Math.min(width, height) * 0.62;
    const figure = transform(drawing, MOTIONS[motion](t));
    return svg(
      width,
      height,
      `<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient></defs>
      <path fill="url(#sky)" d="M0 0h${width}v${height}H0z"/>${drops.join('')}
      <g transform="translate(${(width - size) / 2} ${(height - size) / 2}) scale(${size / 128})">${figure}</g>`,
    );
  });
  await writeAnimation(file, frames, { quality: 45 });
  return { width, height };
}

for (const folder of ['emoji', 'stickers', 'gifs'].map((name) => path.join(target, name))) {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
}

for (const [emoji, motion] of EMOJI) {
  const file = `emoji/${getCodePoints(emoji).join('_')}.webp`;
  await writeAnimation(file, drawEmojiFrames(emoji, motion), { quality: 55, alphaQuality: 60 });
}
const emoji = EMOJI.map(([char, , words]) => ({
  file: `emoji/${getCodePoints(char).join('_')}.webp`,
  title: char,
  words,
  width: EMOJI_SIZE,
  height: EMOJI_SIZE,
}));
const packs = [];
for (const [number, { title, stickers }] of PACKS.entries()) {
  const entries = [];
  for (const [index, sticker] of stickers.entries()) {
    const file = `stickers/${number + 1}-${index + 1}.webp`;
    await writeSticker(file, sticker);
    const [, , , emojis] = sticker;
    entries.push({ file, emojis });
  }
  packs.push({ title, stickers: entries });
}
const animations = ANIMATIONS.map(({ name, emojis, animation }) => {
  const file = `stickers/${name}.tgs`;
  writeFileSync(path.join(target, file), gzipSync(JSON.stringify(animation)));
  return { file, emojis };
});
packs.push({ title: 'Живые фигурки', stickers: animations });
const gifs = [];
for (const [index, gif] of GIFS.entries()) {
  const file = `gifs/${index + 1}.webp`;
  const size = await writeGif(file, gif, index);
  const [title, words] = gif;
  gifs.push({ file, title, words, ...size });
}
writeFileSync(path.join(target, 'index.json'), `${JSON.stringify({ packs, gifs, emoji }, null, 2)}\n`);
