import { expect, test, vi } from 'vitest';

class FakeWorker extends EventTarget {
  isTerminated = false;
  onmessage = (_response: { data: object }) => {};
  onerror = () => {};
  constructor() {
    super();
    workers.push(this);
    this.addEventListener('error', () => this.onerror());
  }
  postMessage({ id }: { id: number }) {
    if (!this.isTerminated) queueMicrotask(() => this.onmessage({ data: { id } }));
  }
  terminate() {
    this.isTerminated = true;
  }
}
const workers: FakeWorker[] = [];

test('a frozen page releases the databases to other tabs, and requests them again afterwards', async () => {
  const page = new EventTarget();
  vi.stubGlobal('Worker', FakeWorker);
  vi.stubGlobal('document', page);
  vi.stubGlobal('window', { location: { href: 'https://localhost/' } });
  const { openSharedDatabase } = await import('./sql-in-worker');
  const db = await openSharedDatabase('chats.db');
  for (let freezes = 1; freezes <= 2; freezes++) {
    page.dispatchEvent(new Event('freeze'));
    expect(workers.map(({ isTerminated }) => isTerminated)).toEqual(Array(freezes).fill(true));
    await db.exec('DELETE FROM texts');
  }
});
