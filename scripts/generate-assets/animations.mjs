// Small Lottie animations made of plain shapes: 512 px wide, 60 frames per second. The short property names
// are those of the Lottie format.

const FRAME_RATE = 60;
const still = (value) => ({ a: 0, k: value });
const EASE = { i: { x: [0.4], y: [1] }, o: { x: [0.6], y: [0] } };
/** Takes [second, value] pairs; the last value repeats the first. */
const keyframes = (...steps) => ({
  a: 1,
  k: steps.map(([second, value], index) => ({
    t: second * FRAME_RATE,
    s: Array.isArray(value) ? value : [value],
    ...(index < steps.length - 1 ? EASE : {}),
  })),
});

const colour = (hex) =>
  [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16) / 255).concat(1);
const fill = (hex) => ({ ty: 'fl', c: still(colour(hex)), o: still(100), r: 1 });
const stroke = (hex, width) => ({
  ty: 'st',
  c: still(colour(hex)),
  o: still(100),
  w: still(width),
  lc: 2,
  lj: 2,
});
const ellipse = (x, y, width, height) => ({ ty: 'el', p: still([x, y]), s: still([width, height]) });
const star = (points, outer, inner) => ({
  ty: 'sr',
  sy: 1,
  p: still([0, 0]),
  r: still(0),
  pt: still(points),
  or: still(outer),
  ir: still(inner),
  os: still(12),
  is: still(8),
});
/** A curve, closed by default: each point with its incoming and outgoing tangents. */
const curve = (points, isClosed = true) => ({
  ty: 'sh',
  ks: still({
    v: points.map(([point]) => point),
    i: points.map(([, incoming = [0, 0]]) => incoming),
    o: points.map(([, , outgoing = [0, 0]]) => outgoing),
    c: isClosed,
  }),
});
const group = (...items) => ({
  ty: 'gr',
  it: [
    ...items,
    { ty: 'tr', p: still([0, 0]), a: still([0, 0]), s: still([100, 100]), r: still(0), o: still(100) },
  ],
});

function layer(
  shapes,
  { position = still([256, 256]), scale = still([100, 100]), rotation = still(0), anchor = [0, 0] } = {},
) {
  const ks = { o: still(100), r: rotation, p: position, a: still(anchor), s: scale };
  return { ty: 4, sr: 1, ks, ao: 0, shapes, ip: 0, st: 0, bm: 0 };
}

/** The first layer is in front. */
function animation(seconds, ...layers) {
  const op = seconds * FRAME_RATE;
  const numbered = layers.map((fields, index) => ({
    ddd: 0,
    ind: index + 1,
    nm: `${index + 1}`,
    op,
    ...fields,
  }));
  return {
    v: '5.5.2',
    fr: FRAME_RATE,
    ip: 0,
    op,
    w: 512,
    h: 512,
    nm: '',
    ddd: 0,
    assets: [],
    layers: numbered,
  };
}

const dark = '#2b2d42';
const eyes = (y, gap = 50) => [
  group(ellipse(-gap, y, 26, 34), fill(dark)),
  group(ellipse(gap, y, 26, 34), fill(dark)),
];
const smile = (y, width = 34, depth = 22) =>
  group(
    curve(
      [
        [
          [-width, y],
          [0, 0],
          [8, depth],
        ],
        [
          [width, y],
          [-8, depth],
          [0, 0],
        ],
      ],
      false,
    ),
    stroke(dark, 11),
  );
const cheeks = (y) => [
  group(ellipse(-88, y, 40, 26), fill('#ff8fa3')),
  group(ellipse(88, y, 40, 26), fill('#ff8fa3')),
];
const blink = (seconds) =>
  keyframes(
    [0, [100, 100]],
    [seconds * 0.45, [100, 100]],
    [seconds * 0.5, [100, 8]],
    [seconds * 0.55, [100, 100]],
    [seconds, [100, 100]],
  );

const heart = curve([
  [
    [0, 150],
    [-30, -30],
    [30, -30],
  ],
  [
    [160, -50],
    [0, 70],
    [0, -80],
  ],
  [
    [0, -60],
    [30, -90],
    [-30, -90],
  ],
  [
    [-160, -50],
    [0, -80],
    [0, 70],
  ],
]);
const beat = keyframes(
  [0, [100, 100]],
  [0.2, [114, 114]],
  [0.4, [100, 100]],
  [0.6, [110, 110]],
  [0.9, [100, 100]],
  [1.5, [100, 100]],
);
const bounce = keyframes([0, [256, 266]], [0.5, [256, 226]], [1, [256, 266]]);
const squeeze = keyframes([0, [108, 92]], [0.5, [95, 105]], [1, [108, 92]]);

export const ANIMATIONS = [
  {
    name: 'heart',
    emojis: '❤️🥰',
    animation: animation(
      1.5,
      layer([...eyes(-16, 44), smile(28), ...cheeks(24)], { scale: beat }),
      layer([group(heart, fill('#ef476f'))], { scale: beat }),
    ),
  },
  {
    name: 'sun',
    emojis: '☀️😊👋',
    animation: animation(
      4,
      layer(eyes(-14), { scale: blink(4) }),
      layer([smile(26), ...cheeks(22)]),
      layer([group(ellipse(0, 0, 270, 270), fill('#ffd166'))]),
      layer([group(star(12, 215, 150), fill('#f79824'))], { rotation: keyframes([0, 0], [4, 360]) }),
    ),
  },
  {
    name: 'star',
    emojis: '⭐🎉',
    animation: animation(
      2,
      layer([...eyes(0, 34), smile(34, 26, 18)], { rotation: keyframes([0, -10], [1, 10], [2, -10]) }),
      layer([group(star(5, 200, 100), fill('#ffca3a'))], {
        rotation: keyframes([0, -10], [1, 10], [2, -10]),
      }),
      ...[
        [90, 110],
        [420, 90],
        [440, 400],
        [80, 390],
      ].map((position, index) =>
        layer([group(star(4, 34, 10), fill('#8ecae6'))], {
          position: still(position),
          scale:
            index % 2
              ? keyframes([0, [0, 0]], [1, [100, 100]], [2, [0, 0]])
              : keyframes([0, [100, 100]], [1, [0, 0]], [2, [100, 100]]),
        }),
      ),
    ),
  },
  {
    name: 'drop',
    emojis: '💧😢😭',
    animation: animation(
      1,
      layer(
        [
          ...eyes(30, 38),
          group(
            curve(
              [
                [
                  [-26, 92],
                  [0, 0],
                  [10, -18],
                ],
                [
                  [26, 92],
                  [-10, -18],
                  [0, 0],
                ],
              ],
              false,
            ),
            stroke(dark, 10),
          ),
        ],
        { position: bounce, scale: squeeze },
      ),
      layer(
        [
          group(
            curve([
              [
                [0, -190],
                [-30, 60],
                [30, 60],
              ],
              [
                [130, 50],
                [0, -70],
                [0, 80],
              ],
              [
                [0, 180],
                [80, 0],
                [-80, 0],
              ],
              [
                [-130, 50],
                [0, 80],
                [0, -70],
              ],
            ]),
            fill('#4cc9f0'),
          ),
        ],
        { position: bounce, scale: squeeze },
      ),
    ),
  },
  {
    name: 'ghost',
    emojis: '👻😱',
    animation: animation(
      2,
      layer([...eyes(-50, 42), group(ellipse(0, 10, 44, 58), fill(dark))], {
        position: keyframes([0, [256, 270]], [1, [256, 236]], [2, [256, 270]]),
      }),
      layer(
        [
          group(
            curve([
              [
                [-130, 170],
                [0, 0],
                [0, -120],
              ],
              [
                [0, -200],
                [-100, 0],
                [100, 0],
              ],
              [
                [130, 170],
                [0, -120],
                [0, 0],
              ],
              [[65, 120]],
              [[0, 170]],
              [[-65, 120]],
            ]),
            fill('#cdd7ff'),
          ),
        ],
        { position: keyframes([0, [256, 270]], [1, [256, 236]], [2, [256, 270]]) },
      ),
    ),
  },
  {
    name: 'mushroom',
    emojis: '🍄😜🤪',
    animation: animation(
      2,
      layer(
        [
          group(ellipse(-90, -70, 60, 50), fill('#ffffff')),
          group(ellipse(70, -100, 70, 56), fill('#ffffff')),
          group(ellipse(0, -30, 44, 34), fill('#ffffff')),
        ],
        { position: still([256, 400]), anchor: [0, 144], rotation: keyframes([0, -8], [1, 8], [2, -8]) },
      ),
      layer(
        [
          group(
            curve([
              [
                [-190, 10],
                [20, 30],
                [0, -260],
              ],
              [
                [190, 10],
                [0, -260],
                [-20, 30],
              ],
            ]),
            fill('#e63946'),
          ),
        ],
        { position: still([256, 400]), anchor: [0, 144], rotation: keyframes([0, -8], [1, 8], [2, -8]) },
      ),
      layer([...eyes(70, 34), smile(104, 24, 16), group(ellipse(0, 80, 190, 200), fill('#ffe8d6'))], {
        position: still([256, 400]),
        anchor: [0, 144],
        rotation: keyframes([0, -5], [1, 5], [2, -5]),
      }),
    ),
  },
];
