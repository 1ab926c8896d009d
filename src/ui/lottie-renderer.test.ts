// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { renderLottie } from './lottie-renderer';

const surface = { isSurface: true };
HTMLCanvasElement.prototype.transferControlToOffscreen = vi.fn(() => surface as never);
vi.stubGlobal(
  'ResizeObserver',
  class {
    constructor(readonly callback: () => void) {}
    observe = () => queueMicrotask(this.callback);
    disconnect() {}
  },
);

const workers: FakeWorker[] = [];
/** Draws what is transferred to it, except for the first worker, which the browser has forgotten. */
class FakeWorker extends EventTarget {
  isLost = workers.push(this) === 1;
  onmessage = (_response: { data: object }) => {};
  onerror = () => {};
  postMessage = vi.fn(({ id, surface }: { id: number; surface?: object }, transfer: object[] = []) => {
    if (surface && !transfer.includes(surface)) throw new Error('a canvas cannot be copied');
    if (this.isLost) return;
    queueMicrotask(() => this.onmessage({ data: surface ? { id, progress: 1 } : { id } }));
  });
  terminate = vi.fn();
}
vi.stubGlobal('Worker', FakeWorker);

test('a sticker is animated even if the browser has forgotten its worker at the start', async () => {
  vi.useFakeTimers();
  Object.assign(navigator, { serviceWorker: { controller: {} } });
  const box = document.createElement('div');
  Object.defineProperty(box, 'clientWidth', { value: 100 });
  const callback = vi.fn();
  renderLottie(box, new Blob(), callback).show({ playing: true, loop: true, progress: 0 });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(callback.mock.calls).toEqual([[true]]);
  expect(workers.map(({ terminate }) => terminate.mock.calls.length)).toEqual([1, 0]);
});
