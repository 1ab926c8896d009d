import { type AudioMode, setAudioModeAsync } from 'expo-audio';

/** Also with a silenced phone and behind other apps, which pause their own sound. */
const BASE: Partial<AudioMode> = {
  playsInSilentMode: true,
  interruptionMode: 'doNotMix',
  shouldPlayInBackground: true,
};

export const applyBaseAudioMode = (): Promise<void> => setAudioModeAsync(BASE);

/** Through the earpiece, or aloud. */
export const applyPlaybackRouteAudioMode = (isAtEar: boolean): Promise<void> =>
  setAudioModeAsync({ ...BASE, shouldRouteThroughEarpiece: isAtEar });

export const applyRecordingAudioMode = (): Promise<void> =>
  setAudioModeAsync({ ...BASE, allowsRecording: true });
