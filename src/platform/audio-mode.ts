import { type AudioMode, setAudioModeAsync } from 'expo-audio';

/** Also with a silenced phone and behind other apps, which pause their own sound. */
const BASE: Partial<AudioMode> = {
  playsInSilentMode: true,
  interruptionMode: 'doNotMix',
  shouldPlayInBackground: true,
};

let isCallLive = false;

/** While a call lasts nobody changes the mode: any change would throw the call onto the loudspeaker. */
export function leaveAudioModeToCall(isLive: boolean) {
  isCallLive = isLive;
}

const apply = async (mode: Partial<AudioMode>) => {
  if (!isCallLive) await setAudioModeAsync(mode);
};

export const applyBaseAudioMode = (): Promise<void> => apply(BASE);

/** Through the earpiece, or aloud. */
export const applyPlaybackRouteAudioMode = (isAtEar: boolean): Promise<void> =>
  apply({ ...BASE, shouldRouteThroughEarpiece: isAtEar });

export const applyRecordingAudioMode = (): Promise<void> => apply({ ...BASE, allowsRecording: true });
