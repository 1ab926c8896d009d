import { createStore } from 'zustand/vanilla';
import type { RecordedVideo, VideoRecorder } from '@/platform/camera-types';
import { alertOfFailure, appAlert } from '@/store/alert-store';
import { isInCall, onCallBegin } from '@/store/call-store';
import { useVideoNotePlaybackStore } from '@/store/sounding';
import { addUnsavedWork } from '@/store/unsaved-work';
import { createDevLogger } from '@/tools/dev-logger';
import { stopAll } from '@/tools/listeners';

const TICK_MS = 50;

const log = createDevLogger('video-recording');

interface VideoRecordingState {
  /** From the press on until the recorder is ready. */
  isStarting: boolean;
  isRecording: boolean;
  elapsedMs: number;
}

const IDLE: VideoRecordingState = { isStarting: false, isRecording: false, elapsedMs: 0 };

type OnRecorded = (video: RecordedVideo, durationSeconds: number) => void;

export type VideoRecording = ReturnType<typeof createVideoRecording>;

/**
 * The recordings of one screen, one at a time. The start of a recorder, its end by a limit, the stop and the leaving of
 * the screen come in any order. A call, and whatever hides that it runs, ends a recording that was begun before. Where a
 * video is sent at once, `onKeep` takes such a one instead: nobody has said that it shall be sent.
 */
export function createVideoRecording(onKeep?: OnRecorded) {
  const store = createStore<VideoRecordingState>()(() => IDLE);
  /** The screen is there and waits for a video. */
  let isWanted = false;
  let recorder: VideoRecorder | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;
  let stopListening = () => {};
  let isInterrupted = false;

  function drop(dropped: VideoRecorder) {
    dropped.video.catch(() => {}); // nobody waits for it
    dropped.cancel().catch((error) => log('not cancelled', { error: String(error) })); // it may just have ended
  }

  function forget() {
    recorder = null;
    clearInterval(timer);
    stopListening();
    store.setState(IDLE);
  }

  async function follow(started: VideoRecorder, onRecorded: OnRecorded) {
    const begun = performance.now();
    const elapsedMs = () => performance.now() - begun;
    recorder = started;
    isInterrupted = false;
    useVideoNotePlaybackStore.getState().play('recording'); // or it would be recorded
    store.setState({ isRecording: true, elapsedMs: 0 });
    stopListening = stopAll(onCallBegin(interrupt), addUnsavedWork());
    timer = setInterval(() => store.setState({ elapsedMs: elapsedMs() }), TICK_MS);
    try {
      const video = await started.video;
      if (recorder !== started) return;
      const durationSeconds = Math.round(elapsedMs() / 1000);
      forget();
      const take = onKeep && (isInterrupted || video.isCutOff) ? onKeep : onRecorded;
      take(video, durationSeconds);
    } catch (error) {
      if (recorder !== started) return;
      forget();
      alertOfFailure('Не удалось записать', error);
    }
  }

  function stop() {
    recorder?.stop().catch((error) => log('not stopped', { error: String(error) })); // it may just have ended
  }

  /** The screen goes, and with it what was recorded or is about to be. */
  function leave() {
    isWanted = false;
    if (!recorder) return;
    const left = recorder;
    forget();
    drop(left);
  }

  function interrupt() {
    isInterrupted = true;
    stop();
  }

  return {
    store,
    stop,
    leave,
    /** Where it can be seen, until the answer is called. */
    show: () => interrupt,
    /** `open` gives null when the app may not hear. */
    async start(open: () => Promise<VideoRecorder | null>, onRecorded: OnRecorded) {
      if (store.getState().isStarting || recorder) return;
      store.setState({ isStarting: true });
      isWanted = true;
      const beganInCall = isInCall();
      try {
        const started = await open();
        if (isInCall() && !beganInCall) isWanted = false;
        if (started && isWanted) void follow(started, onRecorded);
        else if (started) drop(started);
        else if (isWanted) {
          appAlert(
            'Нет доступа',
            'Разрешите доступ к микрофону в настройках устройства, чтобы снимать видео.',
          );
        }
      } catch (error) {
        if (isWanted) alertOfFailure('Не удалось начать запись', error);
      } finally {
        store.setState({ isStarting: false });
      }
    },
  };
}
