// Building blocks of the reaction scenes. A moment `t` runs from 0 to 1. Everything is at rest at both ends,
// because an app shows the first frame before the animation plays and the last one afterwards.
import { transform } from '../drawings.mjs';

const smoothstep = (progress) => progress * progress * (3 - 2 * progress);

/** Returns how much of a time span has passed, from 0 to 1. */
export const getProgress = (t, from, to) => Math.min(1, Math.max(0, (t - from) / (to - from)));

/** Interpolates between values that are evenly spread over time. Two equal neighbours make a pause. */
export function keyframes(t, ...values) {
  const position = t * (values.length - 1);
  const index = Math.min(Math.floor(position), values.length - 2); // at the end, the last pair still applies
  return values[index] + (values[index + 1] - values[index]) * smoothstep(position - index);
}

/** Rises from 0 to 1 and falls back. */
export const swell = (t, from = 0, to = 1) => Math.sin(Math.PI * getProgress(t, from, to)) ** 2;

/** Swings back and forth, most in the middle. */
export function shake(t, times, from = 0, to = 1) {
  const progress = getProgress(t, from, to);
  return Math.sin(2 * Math.PI * times * progress) * Math.sin(Math.PI * progress);
}

/** Returns the vertical scale of eyes that close around the given moments, each time for a tenth of `t`. */
export const blink = (t, ...moments) =>
  1 - 0.9 * Math.max(...moments.map((moment) => swell(t, moment - 0.05, moment + 0.05)));

// Small shapes to fly around, centred at 0, 0.

export const heart = (fill = '#f44336') =>
  `<path fill="${fill}" d="M0 10C-16-1-11-11-5-10-2-10 0-6 0-6S2-10 5-10C11-11 16-1 0 10"/>`;
export const star = (fill = '#ffca28') =>
  `<path fill="${fill}" d="M0-11Q1.5-1.5 11 0 1.5 1.5 0 11-1.5 1.5-11 0-1.5-1.5 0-11"/>`;
export const drop = (fill = '#29b6f6') =>
  `<path fill="${fill}" d="M0-9C3-3 6 0 6 4A6 6 0 0 1-6 4C-6 0-3-3 0-9"/>`;
export const ball = (fill, radius = 6) => `<circle r="${radius}" fill="${fill}"/>`;
export const confetti = (fill) => `<path fill="${fill}" d="M-5-3 4-5 5 3-4 5"/>`;
export const cloud = (fill = '#cfd8dc') =>
  `<g fill="${fill}"><circle cx="-6" cy="2" r="6"/><circle cx="1" cy="-2" r="8"/><circle cx="8" cy="3" r="5"/></g>`;
export const snowflake = () =>
  '<path fill="none" stroke="#81d4fa" stroke-width="2.4" stroke-linecap="round" d="M0-7V7M-6-3.5 6 3.5M-6 3.5 6-3.5"/>';
export const dash = (stroke) =>
  `<path stroke="${stroke}" stroke-width="4" stroke-linecap="round" d="M0-6V6"/>`;

/** Moves a small shape from one point to another; `arc` raises the middle of its path. */
export function fly(shape, t, { since = 0, until = 1, from, to, arc = 0, size = 1, rotate = 0, spin = 0 }) {
  const progress = getProgress(t, since, until);
  if (progress === 0 || progress === 1) return '';
  const easedProgress = 1 - (1 - progress) ** 1.6;
  const x = from[0] + (to[0] - from[0]) * easedProgress;
  const y = from[1] + (to[1] - from[1]) * easedProgress - arc * 4 * progress * (1 - progress);
  const scale = size * Math.min(1, 0.35 + progress * 3);
  const opacity = Math.min(1, progress * 8, (1 - progress) * 3);
  return `<g opacity="${opacity.toFixed(2)}">${transform(shape, { x, y, scale, rotate: rotate + spin * progress, pivot: [0, 0] })}</g>`;
}

/**
 * Lets several shapes fly apart from one point, between two directions in degrees: 0 is right, 90 is down.
 */
export function burst(shapes, t, { at, near = 0, reach, between = [0, 360], upright = true, ...rest }) {
  const [start, end] = between;
  const gaps = end - start === 360 ? shapes.length : Math.max(1, shapes.length - 1);
  return shapes
    .map((shape, index) => {
      const angle = start + ((end - start) * index) / gaps;
      const [x, y] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
      const distance = reach * (index % 2 ? 0.8 : 1);
      return fly(shape, t, {
        from: [at[0] + x * near, at[1] + y * near],
        to: [at[0] + x * distance, at[1] + y * distance],
        rotate: upright ? 0 : angle + 90,
        ...rest,
      });
    })
    .join('');
}

/** A star that flashes in place. */
export const twinkle = (t, x, y, from, to, size = 1, fill = '#fff') => {
  const scale = size * swell(t, from, to);
  return scale < 0.02
    ? ''
    : transform(star(fill), { x, y, scale, rotate: 60 * getProgress(t, from, to), pivot: [0, 0] });
};

/** A streak of light that crosses one of the drawing's shapes. */
export function gleam(shape, t, from = 0, to = 1) {
  const progress = getProgress(t, from, to);
  if (progress === 0 || progress === 1) return '';
  const x = -60 + 250 * progress;
  return `<clipPath id="gleam">${shape}</clipPath><g clip-path="url(#gleam)"><path fill="#fff" opacity=".65" d="M${x} 0h16l-30 128h-16zM${x + 24} 0h6l-30 128h-6z"/></g>`;
}
