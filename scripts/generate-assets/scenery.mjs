// Lakes, woods and skies, painted pixel by pixel. The same scene and time always produce the same image.

/** Returns a pseudo-random value from 0 to 1 for integer coordinates. */
function random(x, y) {
  const value = Math.sin(x * 127.1 + y * 311.7) * 43758.5453;
  return value - Math.floor(value);
}

const smoothstep = (from, to, value) => {
  const fraction = Math.min(1, Math.max(0, (value - from) / (to - from)));
  return fraction * fraction * (3 - 2 * fraction);
};

function noise(x, y) {
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const [right, down] = [smoothstep(0, 1, x - column), smoothstep(0, 1, y - row)];
  const above = random(column, row) * (1 - right) + random(column + 1, row) * right;
  const below = random(column, row + 1) * (1 - right) + random(column + 1, row + 1) * right;
  return above * (1 - down) + below * down;
}

/** Adds up noise of ever finer detail, with half the weight each time. */
function fractalNoise(x, y, octaves = 4) {
  let [sum, fraction] = [0, 0.5];
  for (let octave = 0; octave < octaves; octave += 1) {
    sum += noise(x * 2 ** octave, y * 2 ** octave + octave * 17) * fraction;
    fraction /= 2;
  }
  return sum;
}

const mix = (from, to, fraction) => from.map((value, index) => value + (to[index] - value) * fraction);

/** Returns the height of a ridge at a horizontal position. The more trees it has, the smaller they are. */
function getRidgeHeight(x, { height, seed, trees }) {
  const hill = height + (fractalNoise(x * 1.7 + seed, seed) - 0.5) * 0.16;
  const tree = x * trees + seed;
  const distanceFromTrunk = Math.abs((tree % 1) - 0.5) * 2;
  return hill + ((1 - distanceFromTrunk) ** 1.5 * 1.7 * (0.4 + random(Math.floor(tree), seed))) / trees;
}

/** Returns the colour of a point above the water: `y` runs from 0 at the shore to 1 at the top. */
function getLandColour(scene, x, y, time) {
  const { sky, sun, ridges, mist, tent } = scene;
  const distance = Math.hypot((x - sun.x) * scene.aspect, y - sun.y);
  let colour = mix(sky[1], sky[0], smoothstep(0, 1, y));
  colour = mix(colour, sun.colour, Math.exp(-distance * sun.glow) * 0.75);
  if (scene.stars && random(Math.floor(x * 420), Math.floor(y * 260)) > 0.9975) colour = [250, 245, 225];
  const cloud = smoothstep(0.45, 0.75, fractalNoise(x * 3 + time * 0.02, y * 7));
  colour = mix(colour, mix(sky[1], sun.colour, 0.4), cloud * scene.clouds);
  colour = mix(colour, sun.colour, smoothstep(sun.radius + 0.004, sun.radius, distance));
  for (const [index, ridge] of ridges.entries()) {
    const top = getRidgeHeight(x, ridge);
    if (y >= top) continue;
    const haze = mist * (1 - index / ridges.length) * smoothstep(top, 0, y);
    colour = mix(ridge.colour, sky[1], haze);
  }
  if (tent) {
    const across = Math.abs(x - tent.x) * scene.aspect;
    colour = mix(colour, [255, 176, 84], Math.exp(-Math.hypot(across, y - 0.04) * 14) * 0.5);
    if (y < tent.height - across * 0.9) colour = mix([255, 196, 110], [196, 92, 40], across * 9);
  }
  return colour;
}

/**
 * Returns the RGB values of all pixels. Below the shore, water reflects land and sky. `time` in seconds moves
 * water and clouds.
 */
export function paint(scene, width, height, time = 0) {
  const pixels = Buffer.alloc(width * height * 3);
  const fullScene = { aspect: width / height / scene.shore, ...scene };
  for (let row = 0; row < height; row += 1) {
    for (let column = 0; column < width; column += 1) {
      const [x, y] = [column / width, row / height];
      const { shore } = fullScene;
      let colour;
      if (y < shore) {
        colour = getLandColour(fullScene, x, (shore - y) / shore, time);
      } else {
        const depth = (y - shore) / (1 - shore);
        const waves = fractalNoise(x * 6 + time * 0.15, 30 / (depth + 0.12) + time * 0.8, 3) - 0.45;
        colour = getLandColour(
          fullScene,
          x + waves * 0.05 * depth,
          Math.max(0, depth * 0.95 + waves * 0.09),
          time,
        );
        colour = mix(colour, fullScene.water, 0.22 + depth * 0.35);
        if (waves > 0.24) colour = mix(colour, fullScene.sun.colour, 0.25);
      }
      const vignette = 1 - 0.35 * Math.hypot(x - 0.5, y - 0.5) ** 2;
      const grain = (random(column, row) - 0.5) * 4;
      const offset = (row * width + column) * 3;
      for (let channel = 0; channel < 3; channel += 1) {
        pixels[offset + channel] = Math.min(255, Math.max(0, colour[channel] * vignette + grain));
      }
    }
  }
  return pixels;
}

const ridge = (height, seed, trees, colour) => ({ height, seed, trees, colour });

export const SCENES = {
  sunset: {
    shore: 0.62,
    sky: [
      [62, 70, 128],
      [255, 170, 110],
    ],
    sun: { x: 0.64, y: 0.2, radius: 0.045, glow: 3, colour: [255, 232, 178] },
    water: [52, 52, 92],
    clouds: 0.5,
    mist: 0.5,
    ridges: [
      ridge(0.3, 3, 130, [128, 98, 134]),
      ridge(0.18, 8, 74, [78, 62, 96]),
      ridge(0.07, 21, 40, [34, 30, 52]),
    ],
  },
  morning: {
    shore: 0.58,
    sky: [
      [142, 184, 214],
      [238, 236, 224],
    ],
    sun: { x: 0.24, y: 0.52, radius: 0.04, glow: 2.4, colour: [255, 250, 226] },
    water: [96, 124, 140],
    clouds: 0.35,
    mist: 0.95,
    ridges: [
      ridge(0.42, 5, 130, [136, 160, 172]),
      ridge(0.28, 12, 74, [92, 122, 130]),
      ridge(0.12, 30, 36, [44, 76, 78]),
    ],
  },
  noon: {
    shore: 0.55,
    sky: [
      [48, 118, 196],
      [176, 216, 240],
    ],
    sun: { x: 0.82, y: 0.9, radius: 0.05, glow: 3.5, colour: [255, 253, 240] },
    water: [22, 84, 128],
    clouds: 0.9,
    mist: 0.3,
    ridges: [
      ridge(0.26, 44, 140, [88, 128, 136]),
      ridge(0.17, 51, 80, [44, 96, 72]),
      ridge(0.06, 63, 46, [26, 64, 44]),
    ],
  },
  night: {
    shore: 0.66,
    sky: [
      [8, 12, 34],
      [36, 54, 96],
    ],
    sun: { x: 0.3, y: 0.72, radius: 0.03, glow: 6, colour: [232, 236, 255] },
    water: [10, 16, 38],
    clouds: 0.12,
    mist: 0.25,
    stars: true,
    tent: { x: 0.66, height: 0.09 },
    ridges: [ridge(0.26, 71, 110, [20, 30, 56]), ridge(0.1, 84, 38, [8, 12, 26])],
  },
  pines: {
    shore: 0.8,
    sky: [
      [92, 84, 140],
      [250, 196, 168],
    ],
    sun: { x: 0.5, y: 0.36, radius: 0.07, glow: 2.6, colour: [255, 236, 206] },
    water: [70, 60, 96],
    clouds: 0.4,
    mist: 0.7,
    ridges: [
      ridge(0.34, 91, 70, [152, 116, 142]),
      ridge(0.22, 97, 36, [96, 74, 104]),
      ridge(0.08, 103, 14, [44, 34, 58]),
    ],
  },
};
