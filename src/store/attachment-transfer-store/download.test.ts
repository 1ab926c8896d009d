import { expect, test, vi } from 'vitest';
import { signInNewUser } from '@/storage/test-fixtures';
import { isStreamingEnabled } from './engine';
import { useAttachmentTransferStore, waitForTransfer } from './index';

const server = vi.hoisted(() => ({ supportsChunks: false }));
vi.mock('@/api/attachments-api', () => ({
  getStreamDownload: async () => ({ url: 'https://x/1' }),
  getDownloadUrl: async () => 'https://x/1',
}));
vi.mock('@/messaging/attachments/transfer-requests', async (original) => ({
  ...(await original<object>()),
  streamDownload: () => Promise.reject(new Error('stream download has 5 bytes, expected 9')),
  async downloadChunk() {
    if (!server.supportsChunks) throw new Error('range GET returned 5 bytes, expected 9');
  },
}));
vi.mock('@/messaging/attachments/cache', async (original) => ({
  ...(await original<object>()),
  finalizeDownload: async () => {},
}));

async function download(attachmentId: string) {
  const file = { attachmentId, name: 'film.mp4', mime: 'video/mp4', keyB64: '', size: 9, plainSize: 9 };
  useAttachmentTransferStore.getState().startDownload({ attachment: file, conversationId: '' });
  return (await waitForTransfer(attachmentId))?.status;
}

test('a wrong file size in a message does not disable streaming, but a server without streaming does', async () => {
  signInNewUser();
  expect([await download('10000000-0000-4000-8000-000000000001'), isStreamingEnabled()]).toEqual([
    'failed',
    true,
  ]);
  server.supportsChunks = true;
  expect([await download('10000000-0000-4000-8000-000000000002'), isStreamingEnabled()]).toEqual([
    'completed',
    false,
  ]);
});
