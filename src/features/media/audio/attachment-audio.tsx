import type { AttachmentAudioProps } from './attachment-audio-props';
import { Song } from './song';
import { VoiceMessage } from './voice-message';

/** A voice message or a song. */
export function AttachmentAudio(props: AttachmentAudioProps) {
  const { attachmentId, waveform } = props.attachment;
  const Player = waveform?.length ? VoiceMessage : Song;
  return <Player key={attachmentId} {...props} />;
}
