// Renders animated stickers without blocking the page. scripts/prepare.mjs copies the player next to this
// file. After an update, open pages of the previous version load this file, too: messages may only be
// extended.
import { DotLottie } from '/vendor/dotlottie.js';

DotLottie.setWasmUrl('/vendor/dotlottie-player.wasm');

const FRAME_MS = 16;
/**
 * Half the frame rate, used while many animations play, and once all of them have played for a while: a chat
 * may stay open for hours.
 */
const REDUCED_FRAME_MS = 33;
const MAX_AT_FULL_RATE = 6;
const FULL_RATE_MS = 8000;
/** Frames don't arrive exactly on time. */
const SLACK_MS = 4;

/**
 * By image id: the canvas, the animation, how to play it, and the id of the request that gets updates until
 * the image is removed.
 */
const images = new Map();
/** The images that are playing, with their players and start times. */
const playingImages = new Map();
let nextFrame = 0;
let lastDrawnAt = 0;

self.onmessage = ({ data: { id, picture: imageId, surface, animation, isOver, ...playback } }) => {
  if (surface) images.set(imageId, { imageId, id, surface, animation });
  else self.postMessage({ id });
  const image = images.get(imageId);
  if (!image) return; // it was lost with a worker that crashed
  if (isOver) {
    images.delete(imageId);
    self.postMessage({ id: image.id });
  }
  // A removed image is updated only to destroy its player.
  if (!isOver || image.player) void update(Object.assign(image, playback));
};

/** A player exists only while its animation plays; the last frame stays on the canvas. */
async function update(image) {
  const { id, imageId } = image;
  image.player ??= startPlayer(image);
  const player = await image.player;
  if (player && images.has(imageId) && image.playing) {
    playingImages.set(image, { player, since: performance.now() });
    nextFrame ||= requestAnimationFrame(draw);
  } else if (player) {
    playingImages.delete(image);
    player.setFrame(getFrame(player, image.progress));
    player.destroy();
    image.player = null;
  }
  const error = { name: 'Error', message: 'The animation is damaged.' };
  self.postMessage(player ? { id, progress: 1 } : { id, error });
}

/** Resolves to null if the file is damaged. */
async function startPlayer({ surface, animation }) {
  const data = await animation.text();
  return new Promise((resolve) => {
    const renderConfig = { devicePixelRatio: 1, autoResize: false, freezeOnOffscreen: false };
    const player = new DotLottie({ canvas: surface, data, autoplay: false, renderConfig });
    player.addEventListener('load', () => resolve(player));
    player.addEventListener('loadError', () => resolve(null));
  });
}

const getFrame = (player, progress) => (player.totalFrames - 1) * progress;

function draw() {
  nextFrame = requestAnimationFrame(draw);
  const now = performance.now();
  const isReduced =
    playingImages.size > MAX_AT_FULL_RATE ||
    [...playingImages.values()].every(({ since }) => now - since > FULL_RATE_MS);
  if (now - lastDrawnAt < (isReduced ? REDUCED_FRAME_MS : FRAME_MS) - SLACK_MS) return;
  lastDrawnAt = now;
  for (const [image, { player, since }] of playingImages) {
    const timesPlayed = (now - since) / 1000 / player.duration;
    player.setFrame(getFrame(player, image.loop ? timesPlayed % 1 : Math.min(timesPlayed, 1)));
    if (timesPlayed >= 1 && !image.loop) playingImages.delete(image);
  }
  if (playingImages.size === 0) {
    cancelAnimationFrame(nextFrame);
    nextFrame = 0;
  }
}
