import { createStore } from 'zustand/vanilla';
import { createAccountCheck } from '@/core/current-account';
import { buildWaveformFromMeteringSamples } from '@/model/waveform';
import { startRecorder } from '@/platform/audio-recorder';
import type { AudioRecorder } from '@/platform/audio-recorder-types';
import { alertError, appAlert } from '@/store/alert-store';
import { onAudioFocusLost, useVideoNotePlaybackStore } from '@/store/audio-focus';
import { isInCall } from '@/store/call-store';
import { noteHiddenChatsActivity } from '@/store/hidden-chats-store';
import { toast } from '@/store/toast';
import { addUnsavedWork } from '@/store/unsaved-work';
import { isOver } from '@/tools/is-over';
import { combineCleanups } from '@/tools/listeners';

const HOLD_DELAY_MS = 250;
const SHORTEST_MS = 700;
const LEVEL_INTERVAL_MS = 200;
/** How long a recording may run before a view has to show it. */
const UNSEEN_AT_FIRST_MS = 1000;

/** Stops other playback, which would be recorded. */
const silenceOthers = () => useVideoNotePlaybackStore.getState().play('recording');

export interface VoiceMessage {
  uri: string;
  waveform: number[];
  durationSeconds: number;
}

interface VoiceState {
  /** The button has been held down long enough. */
  isHeld: boolean;
  isRecording: boolean;
  /** The recording continues without the finger. */
  isLocked: boolean;
  isPaused: boolean;
  durationMs: number;
  db: number | null;
}

const SILENT: VoiceState = {
  isHeld: false,
  isRecording: false,
  isLocked: false,
  isPaused: false,
  durationMs: 0,
  db: null,
};

export type VoiceRecording = ReturnType<typeof createVoiceRecording>;

/**
 * The microphone of one composer or reply bar. Holding the button, the permission prompt, the recorder's
 * start, the release and a call can happen in any order. What is said in a call is meant for one person, so
 * it is recorded only if the user starts or resumes a recording during the call. Nor is anything recorded
 * while nothing shows that a recording is running.
 */
export function createVoiceRecording(
  onSend: (message: VoiceMessage) => void,
  onInterrupted = (_message: VoiceMessage) => {},
) {
  const store = createStore<VoiceState>()(() => SILENT);
  let holdTimer: ReturnType<typeof setTimeout> | undefined;
  /** What to do with a recorder once it has started. */
  let wish: 'drop' | 'send' | 'hold' | 'lock' = 'drop';
  let isStarting = false;
  let recorder: AudioRecorder | null = null;
  let levelTimer: ReturnType<typeof setInterval> | undefined;
  let samples: number[] = [];
  let isStillHere = () => true;
  let beganInCall = false;
  const hasBeenCalled = () => isInCall() && !beganInCall;
  let stopListening = () => {};
  /** Number of places where the recording is visible. */
  let shownIn = 0;
  /** When the recording should have started. */
  let askedAt = 0;
  /** How long the recorder took to start, while the user may have been speaking. */
  let lateMs = 0;
  const tellMissed = () => toast('Микрофон включился не сразу. Запишите ещё раз');

  function readLevel() {
    if (!recorder || store.getState().isPaused) return;
    noteHiddenChatsActivity(); // a user who is speaking does not touch the screen
    const { durationMs, db } = recorder.level();
    if (db !== null) samples.push(db);
    store.setState({ durationMs, db });
  }

  /** A headset was taken off, or its battery is empty. What was recorded until then can be sent. */
  function hasLostMicrophone() {
    if (!recorder?.level().hasEnded) return false;
    toast('Микрофон отключился. Отправьте то, что записано');
    return true;
  }

  function listen() {
    readLevel();
    if (!store.getState().isPaused && hasLostMicrophone()) pauseForOthers();
    if (store.getState().durationMs > UNSEEN_AT_FIRST_MS) pauseUnseen();
  }

  function pauseUnseen() {
    if (recorder && shownIn === 0 && !store.getState().isPaused) pauseForOthers();
  }

  async function startRecording() {
    if (recorder || isStarting) return;
    isStarting = true;
    try {
      const started = await startRecorder();
      lateMs = Date.now() - askedAt;
      if (!started) {
        appAlert(
          'Нет доступа к микрофону',
          'Разрешите доступ к микрофону в настройках устройства, чтобы записывать голосовые сообщения.',
        );
      } else if (wish === 'drop' || wish === 'send' || hasBeenCalled()) {
        if (wish === 'send' && lateMs >= SHORTEST_MS) tellMissed();
        void started.stop().catch(() => {}); // no one is waiting for it, not even the next recording
      } else {
        recorder = started;
        silenceOthers();
        samples = [];
        isStillHere = createAccountCheck();
        levelTimer = setInterval(listen, LEVEL_INTERVAL_MS);
        stopListening = combineCleanups(onAudioFocusLost('recording', pauseForOthers), addUnsavedWork());
        store.setState({ isRecording: true, isLocked: wish === 'lock', durationMs: 0 });
      }
    } catch (error) {
      if ((error as Error).name === 'NotFoundError') appAlert('Микрофон не найден');
      else alertError('Не удалось начать запись', error);
    } finally {
      isStarting = false;
    }
  }

  function pauseRecording() {
    if (!recorder || store.getState().isPaused) return;
    readLevel();
    recorder.pause();
    store.setState({ isPaused: true, db: null });
  }

  /** Also locks the recording, so that lifting the finger does not send it. */
  function pauseForOthers() {
    store.setState({ isHeld: false, isLocked: true });
    try {
      pauseRecording();
    } catch {
      void stopRecording(false); // losing it is better than a call that cannot ring, or is recorded
    }
  }

  async function stopRecording(send: boolean, take: (message: VoiceMessage) => unknown = onSend) {
    const ended = recorder;
    if (!ended) return;
    readLevel();
    const { durationMs } = store.getState();
    recorder = null;
    clearInterval(levelTimer);
    stopListening();
    store.setState(SILENT);
    const waveform = buildWaveformFromMeteringSamples(samples);
    const isSent = send && durationMs >= SHORTEST_MS;
    if (send && !isSent && lateMs + durationMs >= SHORTEST_MS) tellMissed();
    const uri = await ended.stop().catch(() => null);
    if (!isSent) return;
    if (uri) take({ uri, waveform, durationSeconds: Math.round(durationMs / 1000) });
    else appAlert('Не удалось отправить голосовое сообщение');
  }

  return {
    store,
    beginHold() {
      clearTimeout(holdTimer);
      beganInCall = isInCall();
      // This hold takes over the microphone that the previous one was waiting for.
      if (isStarting && wish === 'send' && isOver(askedAt, SHORTEST_MS)) tellMissed();
      askedAt = Date.now() + HOLD_DELAY_MS;
      holdTimer = setTimeout(() => {
        holdTimer = undefined;
        if (hasBeenCalled()) return;
        wish = 'hold';
        store.setState({ isHeld: true });
        void startRecording();
      }, HOLD_DELAY_MS);
    },
    finishHold({ cancelled, locked }: { cancelled: boolean; locked: boolean }) {
      if (holdTimer !== undefined) {
        clearTimeout(holdTimer);
        holdTimer = undefined;
        if (!cancelled && isOver(askedAt, SHORTEST_MS)) tellMissed(); // timers are late on a busy device
        return;
      }
      if (!store.getState().isHeld) return;
      wish = cancelled ? 'drop' : locked ? 'lock' : 'send';
      store.setState({ isHeld: false });
      if (wish !== 'lock') void stopRecording(wish === 'send');
      else if (recorder) store.setState({ isLocked: true });
    },
    /** For users who cannot hold the button: the recording starts locked. */
    startLocked(): Promise<void> {
      wish = 'lock';
      beganInCall = isInCall();
      askedAt = Date.now();
      return startRecording();
    },
    stopRecording,
    /** Also cancels a recording that is about to start. */
    cancelRecording() {
      clearTimeout(holdTimer);
      holdTimer = undefined;
      wish = 'drop';
      void stopRecording(false);
    },
    /** For a composer that closes. The recording is kept, unless the user has left as well. */
    stageRecording() {
      clearTimeout(holdTimer);
      holdTimer = undefined;
      wish = 'drop';
      const isSpeaker = isStillHere;
      void stopRecording(true, (message) => isSpeaker() && onInterrupted(message));
    },
    /** Call when the recording becomes visible, and the returned function when it is hidden. */
    show() {
      shownIn += 1;
      return () => {
        shownIn -= 1;
        pauseUnseen();
      };
    },
    pauseRecording,
    resumeRecording() {
      const { isPaused } = store.getState();
      if (!recorder || !isPaused || hasLostMicrophone()) return;
      silenceOthers();
      recorder.resume();
      store.setState({ isPaused: false });
    },
  };
}
