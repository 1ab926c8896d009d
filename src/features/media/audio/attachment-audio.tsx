import { Song } from './song';
import type { SoundProps } from './sound-props';
import { VoiceMessage } from './voice-message';

/** A voice message or a song. */
export function AttachmentAudio(props: SoundProps) {
  const { attachmentId, waveform } = props.attachment;
  const Sound = waveform?.length ? VoiceMessage : Song;
  return <Sound key={attachmentId} {...props} />;
}
