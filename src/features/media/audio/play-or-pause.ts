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

/** What the player displays for an audio attachment. */
export type NowPlayingInfo = Omit<AudioPlaybackSession, 'attachmentId' | 'uri'>;

type FileState = Pick<AttachmentFileState, 'status' | 'isStopped' | 'uri' | 'download'>;

const getSession = () => useAudioPlaybackStore.getState().session;

/** Starts, pauses or resumes an audio attachment. Streams or downloads it if it is not on the device. */
export async function playOrPause(
  attachment: MessageAttachment,
  file: FileState,
  nowPlaying: NowPlayingInfo,
) {
  const { attachmentId } = attachment;
  const previousSession = getSession();
  const isPlayable = file.uri !== null || (!file.isStopped && canStreamAttachment(attachment));
  if (!isPlayable) {
    if (file.status !== 'downloading') file.download();
    return;
  }
  if (previousSession?.attachmentId === attachmentId) {
    getAudioController()?.toggle();
    return;
  }
  const isSameAccount = createAccountCheck();
  const isFocusFree = createAudioFocusCheck();
  const uri = file.uri ?? (await startStreaming(attachment));
  if (!uri) {
    if (file.status !== 'downloading' && isSameAccount()) file.download();
    return;
  }
  // Nothing else was started or closed in the meantime.
  const shouldPlay = getSession() === previousSession && isFocusFree();
  if (shouldPlay) useAudioPlaybackStore.getState().startSession({ ...nowPlaying, attachmentId, uri });
  else stopStreaming(attachmentId);
}
