import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { File, Paths } from 'expo-file-system';
import { playTrack } from '@/features/media/playback/tracks';
import { finalAttachmentPath } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { openStoredFile } from '@/platform/stored-files';
import { type AttachmentTransfer, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { putTransfer, updateTransfer } from '@/store/attachment-transfer-store/state';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { goToBackground, resumeTimers, setAppState, stopTimers } from './platform/app-state';

jest.mock('@/api/attachments-api', () => ({
  getStreamUpload: async () => null,
  createAttachmentSession: async () => ({ attachmentId: 'sent', uploadKind: 'SINGLE', singleUploadUrl: '' }),
  completeAttachment: async () => {},
}));
const mockUpload = jest.fn(async () => {});
jest.mock('@/messaging/attachments/transfer-requests', () => ({ uploadWhole: () => mockUpload() }));

afterEach(() => {
  resumeTimers();
  setAppState('active');
});

test.each(['before', 'during'])(
  'a photo is sent even if the app goes to the background %s its encryption',
  async (when) => {
    const photo = new File(Paths.cache, `${when}.jpg`);
    photo.create({ intermediates: true });
    photo.write(Uint8Array.of(1, 2, 3));
    const file = { name: 'photo.jpg', mime: 'image/jpeg', kind: 'image', conversationId: 'chat' } as const;
    mockUpload.mockClear();
    setAppState('active');
    if (when === 'before') goToBackground();
    useAttachmentTransferStore.getState().startUpload({ ...file, transferId: when, localUri: photo.uri });
    if (when === 'during') {
      // The encryption soon waits for a timer that never fires, like one that runs when the app is left.
      stopTimers();
      await sleep(500);
      setAppState('background');
    }
    await waitFor(() => expect(mockUpload).toHaveBeenCalledTimes(1));
  },
);

test('in the background, the playlist continues with a song that had to be downloaded first', async () => {
  const attachmentId = '11111111-1111-4111-8111-111111111111';
  const song = { attachmentId, name: 'a.mp3', mime: 'audio/mpeg', size: 3, plainSize: 3, keyB64: '' };
  const { promise: downloadStarted, resolve: resolveDownloadStarted } = Promise.withResolvers<void>();
  jest.spyOn(useAttachmentTransferStore.getState(), 'startDownload').mockImplementation(() => {
    putTransfer({ id: attachmentId, status: 'in_progress' } as AttachmentTransfer);
    resolveDownloadStarted();
  });
  goToBackground();
  void playTrack(song as unknown as MessageAttachment);
  await downloadStarted;
  const file = await openStoredFile(finalAttachmentPath(song));
  await file.write(0, Uint8Array.of(1, 2, 3));
  await file.close();
  updateTransfer(attachmentId, { status: 'completed' });
  await waitFor(() => expect(useAudioPlaybackStore.getState().session?.attachmentId).toBe(attachmentId));
});
