/** Animations are drawn by workers: two dozen at once would take the page all its time. */

const WORKERS = 2;
/** More would hardly be seen, and takes as much longer. */
const MOST_PIXELS_PER_POINT = 2;

export interface DrawnAnimation {
  show(wish: { playing: boolean; loop: boolean; progress: number }): void;
  end(): void;
}

const workers: (Worker | undefined)[] = [];
const listeners = new Map<number, (isDrawn: boolean) => void>();
let lastId = 0;

function begin(index: number): Worker {
  const worker = new Worker('/sticker-worker.js', { type: 'module' });
  workers[index] = worker;
  worker.onmessage = ({ data }: MessageEvent<{ id: number; isDrawn: boolean }>) =>
    listeners.get(data.id)?.(data.isDrawn);
  // Its scripts could not be had. What is drawn from now on tries again.
  worker.onerror = () => {
    workers[index] = undefined;
    for (const [id, listener] of listeners) if (id % WORKERS === index) listener(false);
  };
  return worker;
}

/** Fills the box with a picture that `show` brings to life. */
export function drawAnimation(
  box: HTMLElement,
  animation: Blob,
  onChange: (isDrawn: boolean) => void,
): DrawnAnimation {
  lastId += 1;
  const id = lastId;
  let worker: Worker | undefined;
  let wish = {};
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'width: 100%; height: 100%; object-fit: contain';
  // On a screen that lies below another one the box has no size yet.
  const sizes = new ResizeObserver(() => {
    if (box.clientWidth === 0) return;
    sizes.disconnect();
    const scale = Math.min(window.devicePixelRatio, MOST_PIXELS_PER_POINT);
    canvas.width = Math.round(box.clientWidth * scale);
    canvas.height = Math.max(1, Math.round(box.clientHeight * scale));
    box.append(canvas);
    listeners.set(id, onChange);
    const surface = canvas.transferControlToOffscreen();
    worker = workers[id % WORKERS] ?? begin(id % WORKERS);
    worker.postMessage({ id, surface, animation }, [surface]);
    worker.postMessage({ id, ...wish });
  });
  sizes.observe(box);
  return {
    show(next) {
      wish = next;
      worker?.postMessage({ id, ...wish });
    },
    end() {
      sizes.disconnect();
      listeners.delete(id);
      worker?.postMessage({ id, isOver: true });
      canvas.remove();
    },
  };
}
