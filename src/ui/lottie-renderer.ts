/** Workers draw the animations: two dozen at once would block the page. */
import { createWorkerCalls } from '@/platform/worker-calls';

const WORKERS = 2;
/** A higher resolution would hardly be visible, and takes proportionally longer. */
const MAX_PIXEL_RATIO = 2;

export interface LottieRenderer {
  show(playback: { playing: boolean; loop: boolean; progress: number }): void;
  end(): void;
}

const workers = Array.from({ length: WORKERS }, () =>
  createWorkerCalls(() => new Worker('/lottie-worker.js', { type: 'module' })),
);
let lastImageId = 0;

/**
 * Fills the box with an image that `show` animates. Calls `onChange` with true once it is drawn, and with
 * false if that fails.
 */
export function renderLottie(
  box: HTMLElement,
  animation: Blob,
  onChange: (isDrawn: boolean) => void,
): LottieRenderer {
  const imageId = ++lastImageId;
  const callWorker = workers[imageId % WORKERS]!;
  let isTransferred = false;
  let hasEnded = false;
  let playback = {};
  const report = (isDrawn: boolean) => void (hasEnded || onChange(isDrawn));
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'width: 100%; height: 100%; object-fit: contain';

  /** Runs for as long as the image exists. */
  async function draw() {
    await callWorker({}); // the canvas can be transferred only once, so the worker must be awake
    if (hasEnded) return;
    isTransferred = true;
    const surface = canvas.transferControlToOffscreen();
    await callWorker(
      { picture: imageId, surface, animation, ...playback },
      { transfer: [surface], onProgress: () => report(/* isDrawn */ true) },
    );
  }

  // On a screen below another one, the box has no size yet.
  const resizeObserver = new ResizeObserver(() => {
    if (box.clientWidth === 0) return;
    resizeObserver.disconnect();
    const scale = Math.min(window.devicePixelRatio, MAX_PIXEL_RATIO);
    canvas.width = Math.round(box.clientWidth * scale);
    canvas.height = Math.max(1, Math.round(box.clientHeight * scale));
    box.append(canvas);
    draw().catch(() => report(/* isDrawn */ false));
  });
  resizeObserver.observe(box);

  const update = (changes: object) => {
    // `draw` receives the same error.
    if (isTransferred) callWorker({ picture: imageId, ...changes }).catch(() => {});
  };
  return {
    show(next) {
      playback = next;
      update(playback);
    },
    end() {
      hasEnded = true;
      resizeObserver.disconnect();
      update({ isOver: true });
      canvas.remove();
    },
  };
}
