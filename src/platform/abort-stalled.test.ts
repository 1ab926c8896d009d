import { expect, test, vi } from 'vitest';
import { abortIfStalled } from './abort-stalled';

test('a download may be slow, but two minutes without data count as a lost connection', async () => {
  vi.useFakeTimers();
  const download = (pauseMs: number) =>
    abortIfStalled(undefined, async (signal, noteData) => {
      for (let piece = 0; piece < 3; piece++) {
        await new Promise((resolve) => setTimeout(resolve, pauseMs));
        signal.throwIfAborted();
        noteData();
      }
      return 'done';
    });
  const slow = download(100_000);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await slow).toBe('done');
  const stalled = expect(download(130_000)).rejects.toThrow('Network request stalled');
  await vi.advanceTimersByTimeAsync(130_000);
  await stalled;
});
