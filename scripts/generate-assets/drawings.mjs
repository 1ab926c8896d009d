// Static Noto drawings, and the helpers that animate them.
import chars from '@iconify-json/noto/chars.json' with { type: 'json' };
import noto from '@iconify-json/noto/icons.json' with { type: 'json' };

export const codesOf = (emoji) => [...emoji].map((char) => char.codePointAt(0).toString(16));

/** Returns the SVG content of an emoji, which is 128 units wide and high. */
export function drawingOf(emoji) {
  const codes = codesOf(emoji);
  const name = chars[codes.join('-')] ?? chars[codes.filter((code) => code !== 'fe0f').join('-')];
  if (!name) throw new Error(`no drawing for ${emoji}`);
  return noto.icons[name].body;
}

export const wave = (share, times = 1) => Math.sin(share * times * 2 * Math.PI);
export const bump = (share) => Math.max(0, wave(share));
export const moments = (count) => Array.from({ length: count }, (_, index) => index / count);

/** Transforms a drawing, by default around its centre. */
export function place(
  body,
  { x = 0, y = 0, turn = 0, scale = 1, scaleX = scale, scaleY = scale, pivot = [64, 64] },
) {
  const [px, py] = pivot;
  const transform = `translate(${x + px} ${y + py}) rotate(${turn}) scale(${scaleX} ${scaleY}) translate(${-px} ${-py})`;
  return `<g transform="${transform}">${body}</g>`;
}

export const svg = (width, height, content, box = `0 0 ${width} ${height}`) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${width}" height="${height}" viewBox="${box}">${content}</svg>`,
  );
