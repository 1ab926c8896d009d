import { createWorkerCalls } from '@/platform/worker-calls';

/** Workers draw the animations: two dozen at once would block the page. */

const WORKERS = 2;
/** More would hardly be visible, and takes proportionally longer. */
const MOST_PIXELS_PER_POINT = 2;

export interface LottieRenderer {
  show(wish: { playing: boolean; loop: boolean; progress: number }): void;
  end(): void;
}

const workers = Array.from({ length: WORKERS }, () =>
  createWorkerCalls(() => new Worker('/lottie-worker.js', { type: 'module' })),
);
let lastPicture = 0;

/** Fills the box with an image that `show` animates. */
export function renderLottie(
  box: HTMLElement,
  animation: Blob,
  onChange: (isDrawn: boolean) => void,
): LottieRenderer {
  const picture = ++lastPicture;
  const ask = workers[picture % WORKERS]!;
  let isGiven = false;
  let isOver = false;
  let wish = {};
  const tell = (isDrawn: boolean) => void (isOver || onChange(isDrawn));
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'width: 100%; height: 100%; object-fit: contain';

  /** Runs for as long as the image exists. */
  async function draw() {
    await ask({}); // the canvas can be transferred only once, so the worker must be awake
    if (isOver) return;
    isGiven = true;
    const surface = canvas.transferControlToOffscreen();
    const options = { given: [surface], onProgress: () => tell(true) };
    await ask({ picture, surface, animation, ...wish }, options);
  }

  // On a screen below another one, the box has no size yet.
  const sizes = new ResizeObserver(() => {
    if (box.clientWidth === 0) return;
    sizes.disconnect();
    const scale = Math.min(window.devicePixelRatio, MOST_PIXELS_PER_POINT);
    canvas.width = Math.round(box.clientWidth * scale);
    canvas.height = Math.max(1, Math.round(box.clientHeight * scale));
    box.append(canvas);
    draw().catch(() => tell(false));
  });
  sizes.observe(box);

  const change = (how: object) => {
    if (isGiven) ask({ picture, ...how }).catch(() => {}); // `draw` receives the same error
  };
  return {
    show(next) {
      wish = next;
      change(wish);
    },
    end() {
      isOver = true;
      sizes.disconnect();
      change({ isOver });
      canvas.remove();
    },
  };
}
