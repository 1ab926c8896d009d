import { expect, test, vi } from 'vitest';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import { emitServerEvent } from '@/session/server-events';
import {
  deleteMessagesForConversation,
  hideMessagesLocally,
  rewriteMessages,
  upsertMessages,
  writeViews,
} from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { setPostFinder, useAttachmentTransferStore } from './index';
import { linkDownloadToMessages } from './linked-messages';

vi.mock('@/api/attachments-api', () => ({
  getStreamDownload: () => new Promise(() => {}), // a slow download
}));

const VIDEO_ID = '10000000-0000-4000-8000-000000000001';
const film = {
  attachmentId: VIDEO_ID,
  name: 'film.mp4',
  mime: 'video/mp4',
  keyB64: '',
  plainSize: 3e8,
  size: 3e8,
};
const location = { messageId: 'message-1', conversationId: 'chat' };
const view = { ...location, renderText: `film ${VIDEO_ID}`, decodeStatus: 'decoded', decodedAt: '' } as const;
const status = () => useAttachmentTransferStore.getState().transfers[VIDEO_ID]?.status;

async function downloadVideo() {
  signInNewUser();
  await upsertMessages([message(1)]);
  await writeViews([view]);
  useAttachmentTransferStore.getState().startDownload({ attachment: film, conversationId: '' });
  await linkDownloadToMessages(film);
}

const deletedAt = '2026-03-01T11:00:00.000Z';
const deletedView = { ...view, renderText: null, decodeStatus: 'tombstoned' as const };

test.each([
  ['deleted', () => rewriteMessages([{ changes: { ciphertext: null, deletedAt }, view: deletedView }])],
  ['hidden on this device', () => hideMessagesLocally(['message-1'])],
  ['deleted with its chat', () => deleteMessagesForConversation('chat')],
  ['in a group that the user has left', async () => notifyInboxApplied(['chat'], ['chat'])],
])('a download is cancelled when its message is %s', async (_, removeMessage) => {
  await downloadVideo();
  expect(status()).toBe('in_progress');
  await removeMessage();
  await vi.waitFor(() => expect(status()).toBe('cancelled'));
});

test('the file of a deleted feed post keeps downloading while a chat still has it', async () => {
  setPostFinder(() => [{ messageId: 'post', conversationId: 'news' }]);
  await downloadVideo();
  emitServerEvent('message.deleted', { messageId: 'post', conversationId: 'news', deletedAt });
  expect(status()).toBe('in_progress');
  await hideMessagesLocally(['message-1']);
  await vi.waitFor(() => expect(status()).toBe('cancelled'));
});
