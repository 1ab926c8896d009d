// Scenes for the hand emoji.
import { transform } from '../drawings.mjs';
import { burst, dash, gleam, keyframes, shake, swell, twinkle } from './motion.mjs';

const dashes = (count, fill = '#b0bec5') => Array.from({ length: count }, () => dash(fill));

export const HANDS = {
  '👍': {
    durationMs: 1520,
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, 13, -20, 6, -3, 0, 0),
        y: keyframes(t, 0, 1, -3, 2, 0, 0, 0),
        scale: keyframes(t, 1, 0.94, 1.02, 0.96, 0.96, 1, 1),
        origin: [0.2, 0.9],
        over: burst(dashes(4, '#ffb300'), t, {
          since: 0.3,
          until: 0.75,
          at: [52, 26],
          near: 22,
          reach: 38,
          between: [-170, -10],
          upright: false,
        }),
      },
    }),
  },
  '👎': {
    durationMs: 1600,
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, 14, -18, 5, -3, 0, 0),
        y: keyframes(t, 0, -10, 9, 0, 3, 0, 0),
        scale: keyframes(t, 1, 0.95, 1.07, 1, 1, 1, 1),
        origin: [0.2, 0.1],
        over: burst(dashes(3, '#90a4ae'), t, {
          since: 0.3,
          until: 0.75,
          at: [58, 100],
          near: 30,
          reach: 46,
          between: [50, 130],
          upright: false,
        }),
      },
    }),
  },
  '🙏': {
    durationMs: 2600,
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 7, 7, 0, 7, 7, 0),
        scaleY: keyframes(t, 1, 0.92, 0.92, 1, 0.92, 0.92, 1),
        origin: [0.5, 1],
        under:
          burst(dashes(7, '#ffd54f'), t, {
            since: 0.1,
            until: 0.55,
            at: [64, 54],
            near: 44,
            reach: 66,
            between: [-165, -15],
            upright: false,
          }) +
          burst(dashes(7, '#ffd54f'), t, {
            since: 0.55,
            until: 0.98,
            at: [64, 54],
            near: 44,
            reach: 66,
            between: [-165, -15],
            upright: false,
          }),
      },
    }),
  },
  '👌': {
    durationMs: 1900,
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, -12, 8, -8, 5, 0, 0),
        x: keyframes(t, 0, 5, -5, 4, -2, 0, 0),
        scale: keyframes(t, 1, 0.95, 1.08, 1.04, 1.04, 1, 1),
        origin: [0.6, 0.95],
        over: twinkle(t, 22, 34, 0.3, 0.7, 1.7, '#ffca28') + twinkle(t, 8, 56, 0.45, 0.85, 1, '#ffca28'),
      },
    }),
  },
  '👏': {
    durationMs: 1400,
    parts: { rays: [0], hands: [1, 4, 7, 8, 9] },
    animate: (t, getPart) => {
      const open = Math.sin(Math.PI * 3 * t) ** 2;
      // The hand behind is visible while the two are apart.
      const behind = transform(getPart('hands'), {
        x: 10 * open,
        y: -4 * open,
        rotate: 20 * open,
        pivot: [60, 112],
      });
      return {
        rays: { scale: 1.06 - 0.35 * open, opacity: 1 - open },
        hands: { x: -5 * open, rotate: -13 * open, origin: [0.5, 1], under: open > 0.01 ? behind : '' },
      };
    },
  },
  '🤝': {
    durationMs: 2080,
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, -11, 10, -11, 10, -7, 4, 0),
        rotate: keyframes(t, 0, -5, 5, -5, 5, -3, 1, 0),
        over: twinkle(t, 64, 6, 0.55, 0.95, 1.5, '#ffca28'),
      },
    }),
  },
  '🙌': {
    durationMs: 2080,
    parts: { rays: [10] },
    animate: (t) => {
      const up = swell(t, 0.08, 0.5) + swell(t, 0.5, 0.92);
      return {
        whole: {
          y: 7 * shake(t, 4) - 4 * up,
          scaleY: 1 + 0.08 * up,
          scaleX: 1 - 0.05 * up,
          origin: [0.5, 1],
        },
        rays: { scale: 1 + 0.35 * up, y: -5 * up, origin: [0.5, 1] },
      };
    },
  },
  '🖕': {
    durationMs: 1800,
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 3, 3, -5, 1, 0, 0, 0),
        scaleY: keyframes(t, 1, 0.5, 0.5, 1.08, 0.97, 1, 1, 1),
        scaleX: keyframes(t, 1, 1.12, 1.12, 0.95, 1.02, 1, 1, 1),
        rotate: 7 * shake(t, 3, 0.45, 1),
        origin: [0.5, 1],
      },
    }),
  },
  '💅': {
    durationMs: 3000,
    parts: { nails: [6, 7, 8], brush: [9, 10, 11, 12] },
    animate: (t, getPart) => ({
      whole: {
        rotate: keyframes(t, 0, 0, 0, 0, -5, 4, 0),
        over:
          twinkle(t, 44, 56, 0.55, 0.8, 1.5) +
          twinkle(t, 72, 84, 0.65, 0.9, 1.4) +
          twinkle(t, 20, 76, 0.72, 0.97, 1.2),
      },
      nails: { over: gleam(getPart('nails').replaceAll(/<\/?g[^>]*>/g, ''), t, 0.5, 0.9) },
      brush: {
        x: keyframes(t, 0, 7, -2, 7, -2, 6, 0, 0, 0, 0),
        y: keyframes(t, 0, -7, 2, -7, 2, -6, 0, 0, 0, 0),
      },
    }),
  },
};
