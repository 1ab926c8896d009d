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
const MIN_DURATION_MS = 700;
const LEVEL_INTERVAL_MS = 200;
/** How long a recording may run before a view has to display it. */
const MAX_HIDDEN_MS = 1000;

/** Stops other playback, which would be recorded. */
const stopOtherPlayback = () => useVideoNotePlaybackStore.getState().play('recording');

export interface VoiceMessage {
  uri: string;
  waveform: number[];
  durationSeconds: number;
}

interface VoiceState {
  /** The button has been held down long enough. */
  isHeld: boolean;
  isRecording: boolean;
  /** The recording continues after the button is released. */
  isLocked: boolean;
  isPaused: boolean;
  durationMs: number;
  db: number | null;
}

const IDLE: VoiceState = {
  isHeld: false,
  isRecording: false,
  isLocked: false,
  isPaused: false,
  durationMs: 0,
  db: null,
};

export type VoiceRecording = ReturnType<typeof createVoiceRecording>;

/**
 * Records the voice messages of one composer or reply bar. Holding the button, the permission prompt, the
 * recorder's start, the release and a call can happen in any order. What users say during a call is not meant
 * for the chat: it is recorded only if they start or resume a recording during the call. A recording that no
 * view displays is paused.
 */
export function createVoiceRecording(
  onSend: (message: VoiceMessage) => void,
  onInterrupted = (_message: VoiceMessage) => {},
) {
  const store = createStore<VoiceState>()(() => IDLE);
  let holdTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * What to do with a recorder once it has started. With 'send', the button was released before that, so
   * there is nothing to send.
   */
  let startAction: 'drop' | 'send' | 'hold' | 'lock' = 'drop';
  let isStarting = false;
  let recorder: AudioRecorder | null = null;
  let levelTimer: ReturnType<typeof setInterval> | undefined;
  let samples: number[] = [];
  let isSameAccount = () => true;
  let wasInCall = false;
  const hasCallStarted = () => isInCall() && !wasInCall;
  let stopListening = () => {};
  /** Number of visible views that display the recording. */
  let visibleCount = 0;
  /** When the recording should have started. */
  let requestedAt = 0;
  /** How long the recorder took to start, while the user may have been speaking. */
  let startDelayMs = 0;
  const showLateMicrophoneToast = () => toast('Микрофон включился не сразу. Запишите ещё раз');

  function recordLevel() {
    if (!recorder || store.getState().isPaused) return;
    noteHiddenChatsActivity(); // hidden chats close without input, but a speaking user is not idle
    const { durationMs, db } = recorder.getStatus();
    if (db !== null) samples.push(db);
    store.setState({ durationMs, db });
  }

  /**
   * Returns whether the microphone was disconnected, such as a headset with an empty battery, and notifies
   * the user if so. What was recorded until then can be sent.
   */
  function reportLostMicrophone() {
    if (!recorder?.getStatus().hasEnded) return false;
    toast('Микрофон отключился. Отправьте то, что записано');
    return true;
  }

  function monitor() {
    recordLevel();
    if (!store.getState().isPaused && reportLostMicrophone()) pauseAndLock();
    if (store.getState().durationMs > MAX_HIDDEN_MS) pauseIfHidden();
  }

  function pauseIfHidden() {
    if (recorder && visibleCount === 0 && !store.getState().isPaused) pauseAndLock();
  }

  async function startRecording() {
    if (recorder || isStarting) return;
    isStarting = true;
    try {
      const newRecorder = await startRecorder();
      startDelayMs = Date.now() - requestedAt;
      if (!newRecorder) {
        appAlert(
          'Нет доступа к микрофону',
          'Разрешите доступ к микрофону в настройках устройства, чтобы записывать голосовые сообщения.',
        );
      } else if (startAction === 'drop' || startAction === 'send' || hasCallStarted()) {
        if (startAction === 'send' && startDelayMs >= MIN_DURATION_MS) showLateMicrophoneToast();
        void newRecorder.stop().catch(() => {}); // nothing waits for this, not even the next recording
      } else {
        recorder = newRecorder;
        stopOtherPlayback();
        samples = [];
        isSameAccount = createAccountCheck();
        levelTimer = setInterval(monitor, LEVEL_INTERVAL_MS);
        stopListening = combineCleanups(onAudioFocusLost('recording', pauseAndLock), addUnsavedWork());
        store.setState({ isRecording: true, isLocked: startAction === 'lock', durationMs: 0 });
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
    recordLevel();
    recorder.pause();
    store.setState({ isPaused: true, db: null });
  }

  /** Also locks the recording, so that lifting the finger does not send it. */
  function pauseAndLock() {
    store.setState({ isHeld: false, isLocked: true });
    try {
      pauseRecording();
    } catch {
      // Losing the message is better than recording the call or preventing it from ringing.
      void stopRecording(/* send */ false);
    }
  }

  async function stopRecording(send: boolean, onMessage: (message: VoiceMessage) => unknown = onSend) {
    const lastRecorder = recorder;
    if (!lastRecorder) return;
    const isUnchangedAccount = isSameAccount; // the next recording replaces `isSameAccount`
    recordLevel();
    const { durationMs } = store.getState();
    recorder = null;
    clearInterval(levelTimer);
    stopListening();
    store.setState(IDLE);
    const waveform = buildWaveformFromMeteringSamples(samples);
    const isTooShort = durationMs < MIN_DURATION_MS;
    const startedTooLate = isTooShort && startDelayMs + durationMs >= MIN_DURATION_MS;
    if (send && startedTooLate) showLateMicrophoneToast();
    const uri = await lastRecorder.stop().catch(() => null);
    if (!send || isTooShort || !isUnchangedAccount()) return;
    if (uri) onMessage({ uri, waveform, durationSeconds: Math.round(durationMs / 1000) });
    else appAlert('Не удалось отправить голосовое сообщение');
  }

  return {
    store,
    beginHold() {
      clearTimeout(holdTimer);
      wasInCall = isInCall();
      // The recorder that the previous hold was waiting for will record this message instead.
      if (isStarting && startAction === 'send' && isOver(requestedAt, MIN_DURATION_MS))
        showLateMicrophoneToast();
      requestedAt = Date.now() + HOLD_DELAY_MS;
      holdTimer = setTimeout(() => {
        holdTimer = undefined;
        if (hasCallStarted()) return;
        startAction = 'hold';
        store.setState({ isHeld: true });
        void startRecording();
      }, HOLD_DELAY_MS);
    },
    finishHold({ cancelled, locked }: { cancelled: boolean; locked: boolean }) {
      if (holdTimer !== undefined) {
        clearTimeout(holdTimer);
        holdTimer = undefined;
        // Timers are late on a busy device.
        if (!cancelled && isOver(requestedAt, MIN_DURATION_MS)) showLateMicrophoneToast();
        return;
      }
      if (!store.getState().isHeld) return;
      startAction = cancelled ? 'drop' : locked ? 'lock' : 'send';
      store.setState({ isHeld: false });
      if (startAction !== 'lock') void stopRecording(startAction === 'send');
      else if (recorder) store.setState({ isLocked: true });
    },
    /** For users who cannot hold the button: the recording starts locked. */
    startLocked(): Promise<void> {
      startAction = 'lock';
      wasInCall = isInCall();
      requestedAt = Date.now();
      return startRecording();
    },
    stopRecording,
    /** Also cancels a recording that is about to start. */
    cancelRecording() {
      clearTimeout(holdTimer);
      holdTimer = undefined;
      startAction = 'drop';
      void stopRecording(/* send */ false);
    },
    /** Call when the composer closes. `onInterrupted` receives the message. */
    stageRecording() {
      clearTimeout(holdTimer);
      holdTimer = undefined;
      startAction = 'drop';
      void stopRecording(/* send */ true, onInterrupted);
    },
    /** Call when the recording becomes visible, and the returned function when it is hidden. */
    show() {
      visibleCount += 1;
      return () => {
        visibleCount -= 1;
        pauseIfHidden();
      };
    },
    pauseRecording,
    resumeRecording() {
      const { isPaused } = store.getState();
      if (!recorder || !isPaused || reportLostMicrophone()) return;
      stopOtherPlayback();
      recorder.resume();
      store.setState({ isPaused: false });
    },
  };
}
