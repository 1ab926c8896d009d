import type { OutgoingAttachment } from '@/model/contents/attachments';
import type { RecordedVideo } from '@/platform/camera-types';
import { withUnsavedWarning } from '@/store/unsaved-work';
import { makeVideoThumbs } from '../picking/previews';
import { restageAttachment, type StagedAttachment } from '../picking/staged-files';
import type { VoiceMessage } from './voice-recording';

export const createVoiceAttachment = ({ uri, ...voice }: VoiceMessage): OutgoingAttachment => ({
  ...voice,
  localUri: uri,
  name: `voice-${Date.now()}.m4a`,
  mime: 'audio/mp4',
  kind: 'audio',
  width: null,
  height: null,
});

/** Turns a voice message into a staged file, so that it waits in the composer. */
export const stageVoiceMessage = (voice: VoiceMessage): StagedAttachment =>
  restageAttachment(createVoiceAttachment(voice));

export const createVideoNoteAttachment = async (
  { uri, mime }: RecordedVideo,
  durationSeconds: number,
): Promise<OutgoingAttachment> => ({
  localUri: uri,
  name: `video-note-${Date.now()}.${mime.split('/')[1]}`,
  mime,
  kind: 'video_note',
  width: 1,
  height: 1,
  ...(await withUnsavedWarning(makeVideoThumbs(uri))), // the video is not stored yet
  durationSeconds, // more accurate than the file's own
});
