import { setRoute } from '@/features/calls/call-audio';
import { applyPlaybackRouteAudioMode } from '@/platform/audio-mode';
import {
  keepScreenOn,
  onProximityChange,
  setProximitySensorEnabled,
  startInCallAudio,
  stopInCallAudio,
} from '@/platform/in-call-audio';
import { clearCallAudioRoute } from '@/session/native-push';
import { getAudioController, isAtEnd, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { combineCleanups } from '@/tools/listeners';

/** Changing the audio route may pause the player, sooner or later. */
const RESUME_AFTER_MS = [250, 700, 1400];
const NEXT_MESSAGE_AFTER_MS = [300, 900];

const playback = () => useAudioPlaybackStore.getState();
const isCallIdle = () => useCallStore.getState().phase === 'idle';
const toggle = () => getAudioController()?.toggle();

const route = (isAtEar: boolean) => applyPlaybackRouteAudioMode(isAtEar).catch(() => {}); // the route stays as it was

/**
 * Continues a voice message in the earpiece while the phone is held to the ear, until the returned function
 * is called. A call closes the voice message and uses the earpiece and the sensor alone; a message started
 * during a call plays beside it.
 */
export function enableEarpiecePlayback(): () => void {
  /** The voice message being played while there is no call. */
  let message: string | null = null;
  let wasCallIdle = isCallIdle();
  let isNear = false;
  let stopListening = () => {};
  let timers: ReturnType<typeof setTimeout>[] = [];

  function later(delays: number[], step: () => void) {
    forgetSteps();
    timers = delays.map((delay) => setTimeout(step, delay));
  }

  function forgetSteps() {
    for (const timer of timers) clearTimeout(timer);
  }

  function follow() {
    const { session, dismiss } = playback();
    const isVoice = session?.isVoice === true;
    const isIdle = isCallIdle();
    const hasCallBegun = wasCallIdle && !isIdle;
    wasCallIdle = isIdle;
    if (isVoice && hasCallBegun) {
      dismiss(); // which calls `follow` again
      return;
    }
    const next = isVoice && isIdle ? session.attachmentId : null;
    if (next === message) return;
    const previous = message;
    message = next;
    forgetSteps();
    if (previous === null) begin();
    else if (next === null) end();
    else if (isNear) later(NEXT_MESSAGE_AFTER_MS, goOnAtEar);
  }

  function begin() {
    watch();
    stopListening = onProximityChange(hear);
  }

  function watch() {
    setProximitySensorEnabled(true);
    keepScreenOn(true);
  }

  function end() {
    stopListening();
    const wasNear = isNear;
    isNear = false;
    if (!isCallIdle()) return;
    setProximitySensorEnabled(false);
    keepScreenOn(false);
    if (!wasNear) return;
    speakAloud();
    void route(false); // the next song must not play in the earpiece
  }

  function speakAloud() {
    setRoute('SPEAKER');
    clearCallAudioRoute();
    stopInCallAudio();
  }

  function hear(isNearNow: boolean) {
    if (isNearNow === isNear || !isCallIdle()) return;
    isNear = isNearNow;
    forgetSteps();
    const state = playback();
    if (isNear) {
      startInCallAudio();
      setRoute('EARPIECE');
      void moveTo(state.isPlaying);
      if (!state.isPlaying && !isAtEnd(state)) toggle();
    } else {
      if (state.isPlaying) toggle();
      speakAloud();
      void moveTo(false);
    }
  }

  async function moveTo(resumes: boolean) {
    const isAtEar = isNear;
    watch(); // the route change has turned both off
    await route(isAtEar);
    if (resumes && isNear === isAtEar) later(RESUME_AFTER_MS, resume);
  }

  function resume() {
    const state = playback();
    if (isNear && !state.isPlaying && !isAtEnd(state)) toggle();
  }

  async function goOnAtEar() {
    if (!isNear) return;
    await route(true);
    resume();
  }

  const stop = combineCleanups(useAudioPlaybackStore.subscribe(follow), useCallStore.subscribe(follow));
  follow();
  return () => {
    stop();
    if (message !== null) end();
    forgetSteps();
  };
}
