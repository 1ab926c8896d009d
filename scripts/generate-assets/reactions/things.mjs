// Scenes for hearts, food, celebrations and everything else without a face. faces.mjs explains `parts` and
// `animate`.
import {
  ball,
  burst,
  cloud,
  confetti,
  dash,
  fly,
  getProgress,
  gleam,
  heart,
  keyframes,
  shake,
  swell,
  twinkle,
} from './motion.mjs';

const CONFETTI_COLOURS = [
  '#f44336',
  '#ffca28',
  '#29b6f6',
  '#f48fb1',
  '#66bb6a',
  '#ff9800',
  '#ab47bc',
  '#29b6f6',
  '#ffca28',
];
/** Returns the area that is bitten off the tip of a slice, up to this distance. */
const bite = (reach) =>
  `<circle cx="112" cy="132" r="${reach}"/>` +
  [-200, -180, -160, -140, -120, -100, -80]
    .map((angle) => {
      const radians = (angle * Math.PI) / 180;
      return `<circle cx="${112 + reach * Math.cos(radians)}" cy="${132 + reach * Math.sin(radians)}" r="${reach * 0.18}"/>`;
    })
    .join('');

export const THINGS = {
  '🔥': {
    durationMs: 2060,
    parts: { flame: [1], core: [3] },
    animate: (t) => {
      const flicker = shake(t, 4);
      const sparks = [
        [0.02, 30, 14],
        [0.14, 98, 112],
        [0.3, 54, 40],
        [0.42, 84, 102],
        [0.55, 36, 22],
        [0.6, 70, 78],
      ].map(([since, x, to], index) =>
        fly(ball(index % 2 ? '#ff9800' : '#ffb300', 4.6), t, {
          since,
          until: since + 0.36,
          from: [x, 56],
          to: [to, -6],
        }),
      );
      return {
        whole: { under: sparks.join('') },
        flame: {
          scaleY: 1 + 0.1 * flicker,
          scaleX: 1 - 0.06 * flicker,
          rotate: 5 * shake(t, 3),
          origin: [0.5, 1],
        },
        core: {
          scaleY: 1 - 0.16 * shake(t, 5),
          scaleX: 1 + 0.1 * shake(t, 4),
          rotate: -8 * shake(t, 3),
          origin: [0.5, 1],
        },
      };
    },
  },
  '❤️': {
    durationMs: 3680,
    animate: (t) => {
      const beat = [0.02, 0.3, 0.58].reduce(
        (sum, since) =>
          sum + 0.17 * swell(t, since, since + 0.11) + 0.1 * swell(t, since + 0.1, since + 0.22),
        0,
      );
      return {
        whole: {
          scale: 1 + beat,
          under: [
            [0.06, 20, 4],
            [0.1, 108, 122],
            [0.34, 30, 8],
            [0.4, 96, 116],
            [0.62, 18, 2],
            [0.66, 106, 124],
          ]
            .map(([since, x, to]) =>
              fly(heart('#ff6f7d'), t, { since, until: since + 0.26, from: [x, 46], to: [to, -2] }),
            )
            .join(''),
        },
      };
    },
  },
  '💜': {
    durationMs: 2600,
    animate: (t) => ({
      whole: {
        scaleX:
          Math.cos(2 * Math.PI * keyframes(t, 0, 0, 0.5, 1, 1, 1)) * keyframes(t, 1, 0.9, 1.05, 1, 1.12, 1),
        scaleY: keyframes(t, 1, 0.9, 1.05, 1, 1.12, 1),
        over:
          twinkle(t, 14, 14, 0.5, 0.85, 1.4, '#ce93d8') +
          twinkle(t, 116, 30, 0.6, 0.95, 1.2, '#ce93d8') +
          twinkle(t, 108, 106, 0.55, 0.9, 0.9, '#ce93d8'),
      },
    }),
  },
  '💔': {
    durationMs: 2700,
    parts: { right: [0, 2], left: [1, 4], shine: [3] },
    animate: (t) => {
      const apart = keyframes(t, 0, 0, 1, 0.8, 1, 1, 1, 0);
      return {
        whole: {
          scale: keyframes(t, 1, 1.08, 0.9, 0.9, 0.9, 0.9, 0.9, 1),
          y: keyframes(t, 0, 0, 0, 5, 5, 5, 3, 0),
          over: burst(
            [confetti('#c62828'), confetti('#f44336'), confetti('#c62828'), confetti('#f44336')],
            t,
            {
              since: 0.15,
              until: 0.6,
              at: [62, 60],
              reach: 54,
              between: [60, 120],
              spin: 200,
            },
          ),
        },
        right: { rotate: 9 * apart, x: 5 * apart, origin: [0.2, 1] },
        left: { rotate: -9 * apart, x: -5 * apart, origin: [0.8, 1] },
        shine: { opacity: 1 - Math.min(1, 6 * apart) },
      };
    },
  },
  '💋': {
    durationMs: 2080,
    animate: (t) => ({
      whole: {
        scaleX: keyframes(t, 1, 0.72, 1.09, 0.97, 1, 1, 1),
        scaleY: keyframes(t, 1, 0.85, 1.09, 0.97, 1, 1, 1),
        rotate: keyframes(t, 0, -6, 4, 0, 0, 0, 0),
        over: [
          [0.3, 30, 40, 8, 0],
          [0.36, 98, 40, 120, 2],
          [0.44, 64, 26, 66, -4],
          [0.5, 100, 80, 128, 56],
        ]
          .map(([since, x, y, toX, toY]) =>
            fly(heart('#ff5e7a'), t, {
              since,
              until: since + 0.46,
              from: [x, y],
              to: [toX, toY],
              size: 1.1,
            }),
          )
          .join(''),
      },
    }),
  },
  '🎉': {
    durationMs: 2400,
    parts: {
      cone: [0, 1, 2, 4],
      blue: [5],
      red: [6],
      pink: [7],
      bits: [8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18],
    },
    animate: (t) => {
      const out = keyframes(t, 1, 0, 0, 1.12, 1, 1, 1, 1, 1);
      const streamer = { scale: Math.max(0.01, out), opacity: Math.min(1, out * 3) };
      return {
        whole: {
          over: burst(CONFETTI_COLOURS.map(confetti), t, {
            since: 0.24,
            until: 0.92,
            at: [58, 70],
            near: 10,
            reach: 88,
            between: [-115, 25],
            arc: 12,
            spin: 400,
            size: 1.1,
          }),
        },
        cone: {
          x: keyframes(t, 0, 3, 4, -6, 2, 0, 0, 0, 0),
          y: keyframes(t, 0, -3, -4, 6, -2, 0, 0, 0, 0),
          scale: keyframes(t, 1, 0.93, 0.9, 1.1, 0.98, 1, 1, 1, 1),
          origin: [0, 1],
        },
        blue: { ...streamer, origin: [0, 0.8], rotate: 6 * shake(t, 3, 0.3, 1) },
        red: { ...streamer, origin: [0.3, 1], rotate: 6 * shake(t, 3, 0.3, 1) },
        pink: { ...streamer, origin: [0, 1], rotate: -6 * shake(t, 3, 0.3, 1) },
        bits: { ...streamer, origin: [0.35, 0.65], rotate: 6 * shake(t, 2, 0.3, 1) },
      };
    },
  },
  '🎊': {
    durationMs: 2500,
    parts: {
      left: [0, 2, 3],
      right: [4, 6, 7],
      streamers: [8, 9, 11],
      bits: [10, 12, 13, 14, 15, 16, 17, 18, 19],
    },
    animate: (t) => {
      // The two halves close into a ball, which bursts open again.
      const shut = keyframes(t, 0, 1, 1, -0.12, 0, 0, 0, 0, 0);
      const out = Math.max(0.01, keyframes(t, 1, 0, 0, 0.8, 1.06, 1, 1, 1, 1));
      return {
        whole: {
          over: CONFETTI_COLOURS.map((fill, index) =>
            fly(confetti(fill), t, {
              since: 0.28 + 0.03 * index,
              until: 0.7 + 0.03 * index,
              from: [40 + index * 6, 34],
              to: [8 + index * 14, 128],
              spin: 500,
              size: 1.1,
            }),
          ).join(''),
        },
        left: { rotate: -54 * shut, x: 24 * shut, y: 12 * shut, origin: [0.54, 0.65] },
        right: { rotate: 56 * shut, x: -25 * shut, y: 13 * shut, origin: [0.48, 0.67] },
        streamers: {
          scaleY: out,
          scaleX: 0.4 + 0.6 * out,
          opacity: Math.min(1, out * 4),
          rotate: 5 * shake(t, 3, 0.4, 1),
          origin: [0.5, 0],
        },
        bits: { scale: out, opacity: Math.min(1, out * 2), origin: [0.5, 0] },
      };
    },
  },
  '💯': {
    durationMs: 1800,
    animate: (t) => ({
      whole: {
        scale: keyframes(t, 1, 1.1, 0.8, 0.96, 0.9, 0.93, 1, 1),
        rotate: keyframes(t, 0, -8, 4, -2, 0, 0, 0, 0),
        over: [
          [10, 96, 0.26],
          [118, 92, 0.34],
          [116, 4, 0.42],
          [6, 8, 0.5],
        ]
          .map(([x, y, since]) => twinkle(t, x, y, since, since + 0.4, 1.4, '#ffb300'))
          .join(''),
      },
    }),
  },
  '✨': {
    durationMs: 2080,
    parts: { large: [0, 1, 2], low: [3, 4, 5], high: [6] },
    animate: (t) => ({
      whole: {
        over:
          twinkle(t, 26, 58, 0.2, 0.6, 0.9, '#ffca28') +
          twinkle(t, 114, 14, 0.35, 0.75, 1.1, '#ffca28') +
          twinkle(t, 112, 112, 0.55, 0.95, 0.9, '#ffca28'),
      },
      large: { scale: 1 - 0.6 * swell(t, 0.2, 0.75) + 0.08 * swell(t, 0.7, 1), rotate: 16 * shake(t, 1) },
      low: { scale: 1 - 0.9 * swell(t, 0, 0.5) + 0.3 * swell(t, 0.5, 0.9), rotate: -30 * shake(t, 1) },
      high: { scale: 1 + 0.5 * swell(t, 0, 0.4) - 0.9 * swell(t, 0.45, 0.95), rotate: 30 * shake(t, 1) },
    }),
  },
  '📌': {
    durationMs: 1700,
    animate: (t) => {
      const out = keyframes(t, 0, 1, 1.1, -0.35, 0, 0, 0, 0);
      return {
        whole: {
          x: 12 * out,
          y: -12 * out,
          rotate: 7 * shake(t, 4, 0.42, 1),
          origin: [0.03, 0.97],
          under: burst(
            Array.from({ length: 5 }, () => dash('#90a4ae')),
            t,
            {
              since: 0.4,
              until: 0.8,
              at: [8, 122],
              near: 8,
              reach: 26,
              between: [-190, 100],
              upright: false,
              size: 0.8,
            },
          ),
        },
      };
    },
  },
  '⚡': {
    durationMs: 1700,
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, -10, 6, 0, 0, 0, 0, 0),
        scale: keyframes(t, 1, 0.8, 1.16, 1, 1.08, 1, 1, 1),
        opacity: keyframes(t, 1, 0.4, 1, 0.6, 1, 0.8, 1, 1),
        under: burst(
          Array.from({ length: 9 }, () => dash('#ffd54f')),
          t,
          {
            since: 0.22,
            until: 0.62,
            at: [64, 64],
            near: 40,
            reach: 74,
            upright: false,
            size: 1.2,
          },
        ),
        over: twinkle(t, 20, 108, 0.45, 0.8, 1.1, '#ffca28') + twinkle(t, 108, 22, 0.55, 0.9, 1.1, '#ffca28'),
      },
    }),
  },
  '🗿': {
    durationMs: 4062,
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 0, 0, 0, 0, -11, 0, 0, 0, 0, 0),
        rotate: keyframes(t, 0, 0, 0, 0, 0, -7, 0, 0, 0, 0, 0),
        scaleY: keyframes(t, 1, 1, 1, 1, 0.95, 1.02, 0.93, 1, 1, 1, 1),
        origin: [0.5, 1],
        over: [
          [26, 4],
          [40, 18],
          [88, 110],
          [102, 124],
        ]
          .map(([x, to]) =>
            fly(cloud('#bcaaa4'), t, {
              since: 0.58,
              until: 0.85,
              from: [x, 122],
              to: [to, 114],
              size: 0.9,
            }),
          )
          .join(''),
      },
    }),
  },
  '👾': {
    durationMs: 2400,
    parts: { legs: [0], feelers: [1], rightArm: [5], leftArm: [7] },
    animate: (t) => {
      const step = Math.floor(t * 12);
      const odd = step % 2;
      const side = [0, -1, -1, -2, -2, -1, 0, 1, 2, 2, 1, 1, 0][step];
      return {
        whole: { x: 5 * side, y: odd ? -4 : 0 },
        rightArm: { y: odd ? -24 : 0 },
        leftArm: { y: odd ? -24 : 0 },
        feelers: { scaleX: odd ? 1.25 : 1 },
        legs: { scaleX: odd ? 0.6 : 1 },
      };
    },
  },
  '🔴': {
    durationMs: 2080,
    animate: (t) => {
      const ring = (since) => {
        const progress = getProgress(t, since, since + 0.45);
        if (progress === 0 || progress === 1) return '';
        return `<circle cx="64" cy="64" r="${54 + 20 * progress}" fill="none" stroke="#f44336" stroke-width="${(7 * (1 - progress)).toFixed(2)}" opacity="${(1 - progress).toFixed(2)}"/>`;
      };
      return {
        whole: {
          scale: 1 - 0.16 * (swell(t, 0, 0.4) + swell(t, 0.45, 0.85)),
          under: ring(0.2) + ring(0.54),
        },
      };
    },
  },
  '🦠': {
    durationMs: 2700,
    parts: { hairs: [0, 1, 7], body: [2, 3], grains: [4, 6], core: [5] },
    animate: (t) => ({
      whole: {
        rotate: keyframes(t, 0, 14, -12, 8, 0),
        x: keyframes(t, 0, -6, 7, -3, 0),
        y: keyframes(t, 0, 5, -6, 4, 0),
      },
      hairs: { rotate: 5 * shake(t, 10), scale: 1 + 0.03 * shake(t, 7) },
      body: { scaleX: 1 + 0.06 * shake(t, 4), scaleY: 1 - 0.06 * shake(t, 4) },
      grains: { rotate: 30 * shake(t, 2), scale: 1 + 0.1 * shake(t, 3) },
      core: { x: 10 * swell(t), y: 9 * swell(t), scale: 1 + 0.15 * shake(t, 3) },
    }),
  },
  '💎': {
    durationMs: 2300,
    parts: { facets: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10] },
    animate: (t, getPart) => ({
      whole: {
        rotate: keyframes(t, 0, -7, 7, -3, 0),
        y: keyframes(t, 0, -4, -4, -2, 0),
        over:
          twinkle(t, 14, 12, 0.3, 0.65, 1.6, '#4fc3f7') +
          twinkle(t, 116, 84, 0.45, 0.8, 1.3, '#4fc3f7') +
          twinkle(t, 98, 36, 0.6, 0.95, 1.7),
      },
      facets: { over: gleam(getPart('facets'), t, 0.15, 0.6) },
    }),
  },
  '🍓': {
    durationMs: 2080,
    parts: { leaves: [2, 3, 4] },
    animate: (t) => ({
      whole: {
        y: keyframes(t, 0, 5, -8, 4, -5, 1, 0),
        scaleY: keyframes(t, 1, 0.86, 1.07, 0.9, 1.03, 0.98, 1),
        scaleX: keyframes(t, 1, 1.09, 0.95, 1.06, 0.98, 1.01, 1),
        origin: [0.5, 1],
      },
      leaves: { rotate: 12 * shake(t, 3), scale: 1 + 0.1 * shake(t, 3), origin: [0.5, 0.8] },
    }),
  },
  '🍕': {
    durationMs: 2900,
    animate: (t) => {
      const moments = [0.08, 0.24, 0.4];
      const bites = moments.filter((since) => t >= since).length;
      const served = t > 0.58;
      return {
        whole: {
          rotate: served
            ? 6 * shake(t, 2, 0.62, 1)
            : -7 * Math.max(...moments.map((since) => swell(t, since, since + 0.12))),
          scale: served
            ? keyframes(getProgress(t, 0.58, 0.9), 0.2, 1.08, 0.97, 1)
            : keyframes(getProgress(t, 0.5, 0.58), 1, 0.2),
          cut: bites && !served ? bite([0, 44, 72, 100][bites]) : undefined,
          over: moments
            .map((since, index) =>
              burst(
                ['#ffcc80', '#ff9800', '#ffe082', '#e64a19'].map((fill) => ball(fill, 3.5)),
                t,
                {
                  since,
                  until: since + 0.2,
                  at: [92 - 14 * index, 100 - 20 * index],
                  reach: 34,
                  between: [-40, 150],
                },
              ),
            )
            .join(''),
        },
      };
    },
  },
  '🍌': {
    durationMs: 2300,
    parts: { fruit: [1, 2], leftSkin: [6], rightSkin: [7, 8] },
    animate: (t) => {
      const open = swell(t, 0.05, 0.95);
      return {
        whole: { rotate: keyframes(t, 0, -6, 6, -4, 0), origin: [0.2, 1] },
        fruit: { y: -8 * open, scaleY: 1 + 0.05 * open, origin: [0.5, 1] },
        leftSkin: { rotate: -22 * open, origin: [1, 0.2] },
        rightSkin: { rotate: 20 * open, origin: [0, 0.2] },
      };
    },
  },
  '🍾': {
    durationMs: 2500,
    parts: { foam: [7, 8], cork: [9, 10] },
    animate: (t) => {
      const off = getProgress(t, 0.22, 0.42);
      const back = getProgress(t, 0.88, 1);
      const aside = keyframes(t, 0, 1, 1, 1, 1, 1, 0);
      const foam = [
        [-6, 70],
        [4, 110],
        [30, 96],
        [62, 74],
        [96, 66],
        [116, 40],
        [84, 20],
        [50, -6],
        [128, 84],
        [14, 128],
      ].map((to, index) =>
        fly(ball(['#ffd54f', '#ffe082', '#ffca28'][index % 3], 4 + (index % 3)), t, {
          since: 0.22 + 0.025 * index,
          until: 0.62 + 0.025 * index,
          from: [34, 38],
          to,
          arc: 26,
        }),
      );
      return {
        whole: {
          rotate: 8 * shake(t, 4, 0, 0.24),
          x: 9 * aside,
          y: 9 * aside,
          scale: 1 - 0.1 * aside,
          over: foam.join(''),
        },
        foam: { scale: 1 + 0.6 * swell(t, 0.2, 0.85), origin: [1, 1] },
        cork:
          back > 0
            ? { opacity: back }
            : { x: 60 * off, y: -34 * Math.sin(off * 2.4), rotate: 400 * off, opacity: 1 - off ** 3 },
      };
    },
  },
  '🌭': {
    durationMs: 2200,
    parts: { sausage: [1], mustard: [4] },
    animate: (t) => {
      const slide = keyframes(t, 0, 1, -1, 0.6, 0);
      return {
        whole: { rotate: keyframes(t, 0, -5, 5, -3, 0) },
        sausage: { x: 7 * slide, y: 5 * slide },
        mustard: { x: 5 * slide, y: 3.5 * slide },
      };
    },
  },
  '🏆': {
    durationMs: 2600,
    parts: { cup: [0, 1, 2, 3, 4, 5, 6] },
    animate: (t, getPart) => ({
      whole: {
        y: keyframes(t, 0, 4, -5, -5, -5, 0, 0),
        rotate: keyframes(t, 0, 0, -6, 6, -3, 0, 0),
        origin: [0.5, 1],
        over:
          twinkle(t, 8, 88, 0.3, 0.62, 1.4, '#ffb300') +
          twinkle(t, 120, 80, 0.45, 0.8, 1.5, '#ffb300') +
          twinkle(t, 120, 2, 0.62, 0.96, 1.2, '#ffb300'),
      },
      cup: { over: gleam(getPart('cup'), t, 0.2, 0.55) + gleam(getPart('cup'), t, 0.6, 0.95) },
    }),
  },
  '🎄': {
    durationMs: 3000,
    parts: { star: [5, 6], red: [7, 9, 12, 14], yellow: [8, 10, 11, 13, 15], chain: [16] },
    animate: (t) => {
      const dark = 0.85 * Math.min(1, t * 8, (1 - t) * 8);
      const turns = 0.5 + 0.5 * Math.sin(t * Math.PI * 10);
      return {
        whole: { rotate: keyframes(t, 0, -3, 3, -3, 0), origin: [0.5, 1] },
        star: { scale: 1 + 0.4 * (swell(t, 0.05, 0.35) + swell(t, 0.6, 0.9)), rotate: 20 * shake(t, 2) },
        red: { opacity: 1 - dark * turns },
        yellow: { opacity: 1 - dark * (1 - turns) },
        chain: { opacity: 1 - dark * swell((t * 4) % 1) },
      };
    },
  },
  '💊': {
    durationMs: 2200,
    parts: { red: [0], yellow: [1], seam: [2], shine: [3] },
    animate: (t) => {
      const open = keyframes(t, 0, -0.1, 1, 1, 1, 0, 0);
      return {
        whole: {
          rotate: keyframes(t, 0, 4, -6, 6, -4, 0, 0),
          under: burst(
            ['#ef5350', '#ffca28', '#fff59d', '#ef5350', '#ffca28', '#ff8a65'].map((fill) => ball(fill, 4.5)),
            t,
            {
              since: 0.2,
              until: 0.8,
              at: [64, 64],
              reach: 62,
              between: [20, 250],
            },
          ),
        },
        red: { x: 10 * open, y: 10 * open },
        yellow: { x: -10 * open, y: -10 * open },
        seam: { opacity: open === 0 ? 1 : 0 },
        shine: { opacity: 1 - Math.max(0, open) },
      };
    },
  },
};
