import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useStore } from 'zustand';
import { formatPlaybackTime } from '@/model/playback-time';
import { useRecordingVisibility } from './use-recording-visibility';
import type { VoiceRecording } from './voice-recording';

/** Elapsed time. A voice message is recorded only while this is visible. */
export function VoiceRecordingTime({ voice, style }: { voice: VoiceRecording; style: StyleProp<TextStyle> }) {
  useRecordingVisibility(voice);
  const seconds = useStore(voice.store, ({ durationMs }) => Math.floor(durationMs / 1000));
  return <Text style={style}>{formatPlaybackTime(seconds)}</Text>;
}
