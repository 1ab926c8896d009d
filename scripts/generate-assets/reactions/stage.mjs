// Splits a drawing into parts that a scene can move separately.
import sharp from 'sharp';
import { getDrawing, svg, transform } from '../drawings.mjs';

/** Returns the shapes of a drawing one by one, each with the attributes of its groups. */
function listShapes(body) {
  const shapes = [];
  let depth = 0;
  let start = 0;
  for (const tag of body.matchAll(/<(\/?)\w+[^>]*?(\/?)>/g)) {
    const [text, isClosing, isSelfClosing] = tag;
    if (isClosing) depth--;
    else if (depth === 0) start = tag.index;
    if (!isClosing && !isSelfClosing) depth++;
    if (depth === 0) shapes.push(body.slice(start, tag.index + text.length));
  }
  return shapes.flatMap((shape) => {
    const group = /^<g([^>]*)>(.*)<\/g>$/s.exec(shape);
    if (!group) return shape;
    return listShapes(group[2]).map((inner) => (isDefinition(inner) ? inner : `<g${group[1]}>${inner}</g>`));
  });
}
const isDefinition = (shape) => /^<(defs|linearGradient|radialGradient|clipPath)/.test(shape);

const cutOut = (shapes, hole) =>
  `<mask id="cut"><path fill="#fff" d="M-99-99h400v400H-99z"/>${hole}</mask><g mask="url(#cut)">${shapes}</g>`;

async function measureBox(content) {
  const { info } = await sharp(svg(128, 128, content))
    .trim()
    .toBuffer({ resolveWithObject: true });
  return {
    x: -(info.trimOffsetLeft ?? 0),
    y: -(info.trimOffsetTop ?? 0),
    width: info.width,
    height: info.height,
  };
}

/**
 * Transforms a part around `origin`, a point of its bounding box: [0, 0] is the top left corner, [1, 1] the
 * bottom right one. `cut` is removed from the part; `under` and `over` are drawn below and above it.
 */
function transformPart(
  shapes,
  { origin = [0.5, 0.5], opacity = 1, cut, under = '', over = '', ...motion },
  box,
) {
  const content = cut ? cutOut(shapes, cut) : shapes;
  const pivot = [box.x + box.width * origin[0], box.y + box.height * origin[1]];
  const faded = opacity === 1 ? content : `<g opacity="${opacity}">${content}</g>`;
  return under + (Object.keys(motion).length ? transform(faded, { ...motion, pivot }) : faded) + over;
}

/**
 * Returns a function that renders the scene at a moment. A part is drawn where the first of its shapes was.
 */
export async function prepareScene(emoji, { parts = {}, animate }) {
  const shapes = listShapes(getDrawing(emoji));
  const definitions = shapes.filter(isDefinition).join('');
  const partContents = {};
  for (const [name, indexes] of Object.entries(parts)) {
    const content = indexes.map((index) => shapes[index]).join('');
    partContents[name] = { content, box: await measureBox(definitions + content) };
  }
  const findPart = (index) => Object.keys(parts).find((name) => parts[name].includes(index));
  return (t) => {
    const motions = animate(t, (name) => partContents[name].content);
    const content = shapes.map((shape, index) => {
      const name = findPart(index);
      if (!name) return shape;
      if (index !== parts[name][0]) return '';
      return transformPart(partContents[name].content, motions[name] ?? {}, partContents[name].box);
    });
    return transformPart(content.join(''), motions.whole ?? {}, { x: 0, y: 0, width: 128, height: 128 });
  };
}
