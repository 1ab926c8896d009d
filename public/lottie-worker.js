// Renders animated stickers without blocking the page. scripts/prepare.mjs copies the player next to this
// file. After an update, open pages of the previous version load this file, too: messages may only be
// extended.
import { DotLottie } from '/vendor/dotlottie.js';

DotLottie.setWasmUrl('/vendor/dotlottie-player.wasm');

const FRAME_MS = 16;
/**
 * Half the frame rate: while many animations play, and after each has played long enough, because a chat may
 * stay open for hours.
 */
const SPARED_FRAME_MS = 33;
const CROWD = 6;
const SEEN_MS = 8000;
/** Frames don't arrive exactly on time. */
const SLACK_MS = 4;

/**
 * By number: the canvas, the animation, how to play it, and the id of the request that gets updates until it
 * is removed.
 */
const pictures = new Map();
/** The animations that are playing, and when they started. */
const moving = new Map();
let nextFrame = 0;
let drawnAt = 0;

self.onmessage = ({ data: { id, picture: number, surface, animation, isOver, ...wish } }) => {
  if (surface) pictures.set(number, { number, id, surface, animation });
  else self.postMessage({ id });
  const picture = pictures.get(number);
  if (!picture) return; // it was lost with a worker that crashed
  if (isOver) {
    pictures.delete(number);
    self.postMessage({ id: picture.id });
  }
  if (!isOver || picture.player) void show(Object.assign(picture, wish));
};

/** A player exists only while its animation plays; the last frame stays on the canvas. */
async function show(picture) {
  const { id, number } = picture;
  picture.player ??= startPlayer(picture);
  const player = await picture.player;
  if (player && pictures.has(number) && picture.playing) {
    moving.set(picture, { player, since: performance.now() });
    nextFrame ||= requestAnimationFrame(draw);
  } else if (player) {
    moving.delete(picture);
    player.setFrame(frameAt(player, picture.progress));
    player.destroy();
    picture.player = null;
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

const frameAt = (player, progress) => (player.totalFrames - 1) * progress;

function draw() {
  nextFrame = requestAnimationFrame(draw);
  const now = performance.now();
  const isSpared = moving.size > CROWD || [...moving.values()].every(({ since }) => now - since > SEEN_MS);
  if (now - drawnAt < (isSpared ? SPARED_FRAME_MS : FRAME_MS) - SLACK_MS) return;
  drawnAt = now;
  for (const [picture, { player, since }] of moving) {
    const played = (now - since) / 1000 / player.duration;
    player.setFrame(frameAt(player, picture.loop ? played % 1 : Math.min(played, 1)));
    if (played >= 1 && !picture.loop) moving.delete(picture);
  }
  if (moving.size === 0) {
    cancelAnimationFrame(nextFrame);
    nextFrame = 0;
  }
}
