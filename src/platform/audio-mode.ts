import { type AudioMode, setAudioModeAsync } from 'expo-audio';

/** Plays even if the phone is muted or another app is in front. Other apps pause their sound. */
const BASE_MODE: Partial<AudioMode> = {
  playsInSilentMode: true,
  interruptionMode: 'doNotMix',
  shouldPlayInBackground: true,
};

let isCallLive = false;

/** Keeps the audio mode unchanged during a call: any change would switch the call to the loudspeaker. */
export function lockAudioModeForCall(isLive: boolean) {
  isCallLive = isLive;
}

const apply = async (mode: Partial<AudioMode>) => {
  if (!isCallLive) await setAudioModeAsync(mode);
};

export const applyBaseAudioMode = (): Promise<void> => apply(BASE_MODE);

/** Plays through the earpiece or the loudspeaker. */
export const applyPlaybackRouteAudioMode = (isAtEar: boolean): Promise<void> =>
  apply({ ...BASE_MODE, shouldRouteThroughEarpiece: isAtEar });

export const applyRecordingAudioMode = (): Promise<void> => apply({ ...BASE_MODE, allowsRecording: true });
