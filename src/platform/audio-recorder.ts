import { AudioModule, RecordingPresets, requestRecordingPermissionsAsync } from 'expo-audio';
import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import { applyBaseAudioMode, applyRecordingAudioMode } from './audio-mode';
import type { AudioRecorder } from './audio-recorder-types';

// The native recorder expects the options for Android next to the common ones, not nested as in the preset.
const { android, ios: _ios, web: _web, ...common } = RecordingPresets.HIGH_QUALITY!;
const OPTIONS = { ...common, ...android, isMeteringEnabled: true };

/** When the screen turns off, the app goes to the background and loses the microphone. */
const KEEP_AWAKE_TAG = 'recording';

/** Returns null if the user denies access to the microphone. */
export async function startRecorder(): Promise<AudioRecorder | null> {
  if (!(await requestRecordingPermissionsAsync()).granted) return null;
  await applyRecordingAudioMode();
  const recorder = new AudioModule.AudioRecorder(OPTIONS);
  const release = async () => {
    recorder.release();
    deactivateKeepAwake(KEEP_AWAKE_TAG).catch(() => {});
    // The recording matters more than the audio mode of later playback.
    await applyBaseAudioMode().catch(() => {});
  };
  try {
    await recorder.prepareToRecordAsync();
    recorder.record();
    // Without it, the screen turns off unless it is touched.
    activateKeepAwakeAsync(KEEP_AWAKE_TAG).catch(() => {});
  } catch (error) {
    await release();
    throw error;
  }
  return {
    getStatus() {
      const { durationMillis, metering } = recorder.getStatus();
      return { durationMs: durationMillis, db: metering ?? null };
    },
    pause: () => recorder.pause(),
    resume: () => recorder.record(),
    async stop() {
      try {
        await recorder.stop();
        return recorder.uri;
      } finally {
        await release();
      }
    },
  };
}
