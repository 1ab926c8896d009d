import type { AudioRecorder } from './audio-recorder-types';

/** A test has no microphone. */
export async function startRecorder(): Promise<AudioRecorder | null> {
  return null;
}
