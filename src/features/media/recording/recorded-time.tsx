import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useStore } from 'zustand';
import { formatPlaybackTime } from '@/model/playback-time';
import { useShown } from './use-shown';
import type { VoiceRecording } from './voice-recording';

/** Elapsed time. A voice message is recorded only while this is visible. */
export function RecordedTime({ voice, style }: { voice: VoiceRecording; style: StyleProp<TextStyle> }) {
  useShown(voice);
  const seconds = useStore(voice.store, ({ durationMs }) => Math.floor(durationMs / 1000));
  return <Text style={style}>{formatPlaybackTime(seconds)}</Text>;
}
