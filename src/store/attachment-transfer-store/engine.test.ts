import { expect, test, vi } from 'vitest';
import { StreamHttpError } from '@/messaging/attachments/transfer-requests';
import { ApiError } from '@/session/api-client';
import { emitChannelEvent } from '@/session/server-events';
import type { AttachmentTransfer } from '@/storage/attachment-transfers';
import { signInNewUser } from '@/storage/test-fixtures';
import {
  afterRun,
  isDeferrableTransferError,
  onStreamError,
  scheduleTransferRetry,
  startRun,
  stopRun,
  type TransferRun,
} from './engine';
import { putTransfer, updateTransfer } from './state';

vi.mock('@/platform/cross-tab-lock', () => ({
  withCrossTabLock: (name: string, task: () => unknown) =>
    name === 'transfer-elsewhere' ? new Promise(() => {}) : task(), // another tab holds the lock
}));

test.each([
  ['busy', new StreamHttpError('GET', 503)],
  ['without a response', new TypeError('Failed to fetch')],
])('streams that stay %s for more than a minute fall back to chunks', (_, error) => {
  signInNewUser();
  vi.useFakeTimers();
  const run: TransferRun = { id: 'photo', signal: new AbortController().signal, throwIfCancelled() {} };
  for (let attempt = 0; attempt < 5; attempt++) {
    expect(() => onStreamError(run, error)).toThrow(error);
    scheduleTransferRetry();
    vi.advanceTimersByTime(30_000);
  }
  expect(() => onStreamError(run, error)).not.toThrow();
});

test('a file that the storage keeps rejecting is sent ever less often, even while others succeed', async () => {
  signInNewUser();
  for (const id of ['film', 'photo']) await putTransfer({ id, status: 'in_progress' } as AttachmentTransfer);
  const sendFilm = vi.fn(async () => {
    await updateTransfer('film', { completedBytes: 0 }); // as a stream
    await updateTransfer('film', { completedBytes: 3 }); // in parts
    throw new Error('part PUT failed: 500');
  });
  vi.useFakeTimers();
  await startRun('film', sendFilm, 'failed');
  for (let minute = 0; minute < 60; minute++) {
    await startRun('photo', async () => {}, 'failed');
    await vi.advanceTimersByTimeAsync(60_000);
  }
  expect(sendFilm.mock.calls.length).toBeLessThan(20);
});

test('a file is not held back if the storage rejects it now and then while it makes progress', async () => {
  signInNewUser();
  await putTransfer({ id: 'film', status: 'in_progress' } as AttachmentTransfer);
  let sentParts = 0;
  const sendPart = async () => {
    await updateTransfer('film', { completedBytes: sentParts });
    sentParts += 1;
    if (sentParts < 20) throw new Error('part PUT failed: 503');
  };
  vi.useFakeTimers();
  await startRun('film', sendPart, 'failed');
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(sentParts).toBe(20);
});

test('a failed transfer is retried as soon as the channel has reconnected', async () => {
  signInNewUser();
  await putTransfer({ id: 'video', status: 'in_progress' } as AttachmentTransfer);
  const task = vi.fn(async () => {
    throw new TypeError('Failed to fetch');
  });
  await startRun('video', task, 'failed');
  emitChannelEvent('connected', undefined);
  await vi.waitFor(() => expect(task).toHaveBeenCalledTimes(2), 1000); // the retry timer takes 3 s
});

test.each([
  ['is retried when the token could not be refreshed', new ApiError(401), true],
  ['fails when the server rejects it', new ApiError(403), false],
  ['is retried when the storage is busy', new Error('part PUT failed: 503'), true],
  ['fails when the storage rejects it', new Error('part PUT failed: 403'), false],
  ['fails when the GIF to send no longer exists', new Error('download failed: 404'), false],
])('a transfer %s', (_title, error, isDeferred) => {
  expect(isDeferrableTransferError(error)).toBe(isDeferred);
});

test('stopping a transfer does not wait for another tab that is running it', async () => {
  const onEnd = vi.fn();
  const run = startRun('elsewhere', async () => {}, 'failed');
  stopRun('elsewhere');
  afterRun('elsewhere', onEnd);
  await run;
  expect(onEnd).toHaveBeenCalledOnce();
});
