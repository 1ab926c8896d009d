import { expect, test, vi } from 'vitest';

vi.mock('./back-forward-cache', () => import('./back-forward-cache.web'));

test('a page in the back/forward cache terminates its workers, and reloads when the user returns to it', async () => {
  const page = new EventTarget();
  const reload = vi.fn();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('document', {});
  vi.stubGlobal('location', { reload });
  const { createWorkerCalls } = await import('./worker-calls');
  const worker = { postMessage: vi.fn(), terminate: vi.fn() };
  const start = vi.fn(() => worker as unknown as Worker);
  const callWorker = createWorkerCalls(start);
  void callWorker({});
  const dispatch = (event: string, persisted: boolean) =>
    page.dispatchEvent(Object.assign(new Event(event), { persisted }));

  dispatch('pageshow', false);
  dispatch('pagehide', false);
  expect(worker.terminate).not.toHaveBeenCalled();
  dispatch('pagehide', true);
  expect(worker.terminate).toHaveBeenCalled();
  void callWorker({}); // like code that saves something at the last moment
  expect(start).toHaveBeenCalledOnce();
  expect(reload).not.toHaveBeenCalled();
  dispatch('pageshow', true);
  expect(reload).toHaveBeenCalled();
});
