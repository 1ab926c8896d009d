import type { AudioRecorder } from './audio-recorder-types';

/** Tests have no microphone. */
export async function startRecorder(): Promise<AudioRecorder | null> {
  return null;
}
