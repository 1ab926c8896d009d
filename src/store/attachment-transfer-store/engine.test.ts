import { expect, test, vi } from 'vitest';
import { StreamHttpError } from '@/messaging/attachments/storage-requests';
import { onStreamError, type Run, scheduleTransferRetry } from './engine';

test('streams that stay busy for more than a minute give way to the other way', () => {
  vi.useFakeTimers();
  const run: Run = { id: 'photo', signal: new AbortController().signal, check() {} };
  const busy = new StreamHttpError('GET', 503);
  for (let waits = 0; waits < 5; waits++) {
    expect(() => onStreamError(run, busy)).toThrow(busy);
    scheduleTransferRetry();
    vi.advanceTimersByTime(30_000);
  }
  expect(() => onStreamError(run, busy)).not.toThrow();
});
