import { createAccountCheck } from '@/core/current-account';
import { canStreamAttachment, startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { createAudioFocusCheck } from '@/store/audio-focus';
import {
  type AudioPlaybackSession,
  getAudioController,
  useAudioPlaybackStore,
} from '@/store/audio-playback-store';
import type { AttachmentFileState } from '../use-attachment-file';

/** What the player displays for a sound. */
export type NowPlayingInfo = Omit<AudioPlaybackSession, 'attachmentId' | 'uri'>;

type FileState = Pick<AttachmentFileState, 'place' | 'isStopped' | 'uri' | 'download'>;

const sessionNow = () => useAudioPlaybackStore.getState().session;

/** Starts, pauses or resumes a sound. If it is not on the device, it is streamed, or at least downloaded. */
export async function playOrPause(attachment: MessageAttachment, file: FileState, label: NowPlayingInfo) {
  const { attachmentId } = attachment;
  const before = sessionNow();
  if (!file.uri && (file.isStopped || !canStreamAttachment(attachment))) {
    if (file.place !== 'coming') file.download();
    return;
  }
  if (before?.attachmentId === attachmentId) {
    getAudioController()?.toggle();
    return;
  }
  const isSameAccount = createAccountCheck();
  const isSilent = createAudioFocusCheck();
  const uri = file.uri ?? (await startStreaming(attachment));
  const isWanted = sessionNow() === before && isSilent(); // nothing else was started or closed meanwhile
  if (uri && isWanted) useAudioPlaybackStore.getState().startSession({ ...label, attachmentId, uri });
  else if (uri) stopStreaming(attachmentId);
  else if (file.place !== 'coming' && isSameAccount()) file.download();
}
