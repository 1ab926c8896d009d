import { createStore } from 'zustand/vanilla';
import type { RecordedVideo, VideoRecorder } from '@/platform/camera-types';
import { alertError, appAlert } from '@/store/alert-store';
import { useVideoNotePlaybackStore } from '@/store/audio-focus';
import { isInCall, onCallStart } from '@/store/call-store';
import { addUnsavedWork } from '@/store/unsaved-work';
import { createDevLogger } from '@/tools/dev-logger';
import { combineCleanups } from '@/tools/listeners';

const TICK_MS = 50;

const log = createDevLogger('video-recording');

interface VideoRecordingState {
  /** From the tap until the recorder is ready. */
  isStarting: boolean;
  isRecording: boolean;
  elapsedMs: number;
}

const IDLE: VideoRecordingState = { isStarting: false, isRecording: false, elapsedMs: 0 };

type OnRecorded = (video: RecordedVideo, durationSeconds: number) => void;

export type VideoRecording = ReturnType<typeof createVideoRecording>;

/**
 * Manages the recordings of one screen, one at a time. The recorder can become ready, reach its time limit,
 * be stopped or lose its screen in any order. A call that starts during a recording ends it, and so does
 * hiding it. Screens that send videos immediately pass `onInterrupted`, which receives such a video instead,
 * because the user has not chosen to send it.
 */
export function createVideoRecording(onInterrupted?: OnRecorded) {
  const store = createStore<VideoRecordingState>()(() => IDLE);
  /** False if the screen was closed, or a call came in, before the recorder was ready. */
  let shouldRecord = false;
  let recorder: VideoRecorder | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;
  let stopListening = () => {};
  let isInterrupted = false;

  function discard(unwanted: VideoRecorder) {
    unwanted.video.catch(() => {}); // nothing waits for it
    // It may have just ended.
    unwanted.cancel().catch((error) => log('cancelling failed', { error: String(error) }));
  }

  function reset() {
    recorder = null;
    clearInterval(timer);
    stopListening();
    store.setState(IDLE);
  }

  async function trackRecording(newRecorder: VideoRecorder, onRecorded: OnRecorded) {
    const startedAt = performance.now();
    const elapsedMs = () => performance.now() - startedAt;
    recorder = newRecorder;
    isInterrupted = false;
    useVideoNotePlaybackStore.getState().play('recording'); // stops other playback, which would be recorded
    store.setState({ isRecording: true, elapsedMs: 0 });
    stopListening = combineCleanups(onCallStart(interrupt), addUnsavedWork());
    timer = setInterval(() => store.setState({ elapsedMs: elapsedMs() }), TICK_MS);
    try {
      const video = await newRecorder.video;
      if (recorder !== newRecorder) return;
      const durationSeconds = Math.round(elapsedMs() / 1000);
      reset();
      const callback = onInterrupted && (isInterrupted || video.isCutOff) ? onInterrupted : onRecorded;
      callback(video, durationSeconds);
    } catch (error) {
      if (recorder !== newRecorder) return;
      reset();
      alertError('Не удалось записать', error);
    }
  }

  function stop() {
    // It may have just ended.
    recorder?.stop().catch((error) => log('stopping failed', { error: String(error) }));
  }

  /** Call when the screen closes. Discards a recording that is running or about to start. */
  function dispose() {
    shouldRecord = false;
    if (!recorder) return;
    const lastRecorder = recorder;
    reset();
    discard(lastRecorder);
  }

  function interrupt() {
    isInterrupted = true;
    stop();
  }

  return {
    store,
    stop,
    dispose,
    /** Call when the recording becomes visible, and the returned function when it is hidden. */
    show: () => interrupt,
    /** `open` resolves to null if the app has no access to the microphone. */
    async start(open: () => Promise<VideoRecorder | null>, onRecorded: OnRecorded) {
      if (store.getState().isStarting || recorder) return;
      store.setState({ isStarting: true });
      shouldRecord = true;
      const wasInCall = isInCall();
      try {
        const newRecorder = await open();
        if (isInCall() && !wasInCall) shouldRecord = false;
        if (newRecorder && shouldRecord) void trackRecording(newRecorder, onRecorded);
        else if (newRecorder) discard(newRecorder);
        else if (shouldRecord) {
          appAlert(
            'Нет доступа',
            'Разрешите доступ к микрофону в настройках устройства, чтобы снимать видео.',
          );
        }
      } catch (error) {
        if (shouldRecord) alertError('Не удалось начать запись', error);
      } finally {
        store.setState({ isStarting: false });
      }
    },
  };
}
