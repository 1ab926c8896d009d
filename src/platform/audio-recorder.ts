import { AudioModule, RecordingPresets, requestRecordingPermissionsAsync } from 'expo-audio';
import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import { applyBaseAudioMode, applyRecordingAudioMode } from './audio-mode';
import type { AudioRecorder } from './audio-recorder-types';

const { android, ios: _ios, web: _web, ...common } = RecordingPresets.HIGH_QUALITY!;
const OPTIONS = { ...common, ...android, isMeteringEnabled: true };

/** A dark screen takes the app out of the front, and the system the microphone from the app. */
const AWAKE = 'recording';

/** Null when the person does not let the app hear him. */
export async function startRecorder(): Promise<AudioRecorder | null> {
  if (!(await requestRecordingPermissionsAsync()).granted) return null;
  await applyRecordingAudioMode();
  const recorder = new AudioModule.AudioRecorder(OPTIONS);
  const letGo = async () => {
    recorder.release();
    deactivateKeepAwake(AWAKE).catch(() => {});
    await applyBaseAudioMode().catch(() => {}); // what was recorded is worth more than how the next sound plays
  };
  try {
    await recorder.prepareToRecordAsync();
    recorder.record();
    activateKeepAwakeAsync(AWAKE).catch(() => {}); // then the screen goes dark unless it is touched
  } catch (error) {
    await letGo();
    throw error;
  }
  return {
    level() {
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
        await letGo();
      }
    },
  };
}
