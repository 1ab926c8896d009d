// Static Noto drawings, and the helpers that animate them.
import chars from '@iconify-json/noto/chars.json' with { type: 'json' };
import noto from '@iconify-json/noto/icons.json' with { type: 'json' };

/** Returns the code points of an emoji in hexadecimal, as in the names of its image files. */
export const getCodePoints = (emoji) => [...emoji].map((char) => char.codePointAt(0).toString(16));

/** Returns the SVG content of an emoji, which is 128 units wide and high. */
export function getDrawing(emoji) {
  const codes = getCodePoints(emoji);
  const withoutVariant = codes.filter((code) => code !== 'fe0f');
  const name = chars[codes.join('-')] ?? chars[withoutVariant.join('-')];
  if (!name) throw new Error(`no drawing for ${emoji}`);
  return noto.icons[name].body;
}

/** Swings between -1 and 1, the given number of times. */
export const wave = (t, times = 1) => Math.sin(t * times * 2 * Math.PI);
/** Rises to 1 and falls back in the first half of each period, and rests at 0 in the second. */
export const bump = (t) => Math.max(0, wave(t));
/** Returns the moments of a looping animation's frames, from 0 to just below 1. */
export const listMoments = (count) => Array.from({ length: count }, (_, index) => index / count);

/** Transforms a drawing, by default around its centre. */
export function transform(
  body,
  { x = 0, y = 0, rotate = 0, scale = 1, scaleX = scale, scaleY = scale, pivot = [64, 64] },
) {
  const [px, py] = pivot;
  const steps = `translate(${x + px} ${y + py}) rotate(${rotate}) scale(${scaleX} ${scaleY}) translate(${-px} ${-py})`;
  return `<g transform="${steps}">${body}</g>`;
}

export const svg = (width, height, content, viewBox = `0 0 ${width} ${height}`) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}" viewBox="${viewBox}">${content}</svg>`,
  );
