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

/** Resumes several times, because the player may pause some time after the audio route has changed. */
const RESUME_DELAYS_MS = [250, 700, 1400];
const NEXT_MESSAGE_RESUME_DELAYS_MS = [300, 900];

const getPlayback = () => useAudioPlaybackStore.getState();
const isCallIdle = () => useCallStore.getState().phase === 'idle';
const toggle = () => getAudioController()?.toggle();

/** On failure, the route stays as it was. */
const applyRoute = (isEarpiece: boolean) => applyPlaybackRouteAudioMode(isEarpiece).catch(() => {});

/**
 * Continues a voice message in the earpiece while the phone is held to the ear, until the returned function
 * is called. A call closes the voice message and takes over the earpiece and the sensor. A message
 * started during a call uses them once the call is over.
 */
export function enableEarpiecePlayback(): () => void {
  /** Attachment id of the open voice message; null during a call. */
  let voiceId: string | null = null;
  let wasCallIdle = isCallIdle();
  let isAtEar = false;
  let stopListening = () => {};
  let timers: ReturnType<typeof setTimeout>[] = [];

  function schedule(delays: number[], action: () => void) {
    clearTimers();
    timers = delays.map((delay) => setTimeout(action, delay));
  }

  function clearTimers() {
    for (const timer of timers) clearTimeout(timer);
  }

  function syncWithStores() {
    const { session, dismiss } = getPlayback();
    const isVoice = session?.isVoice === true;
    const isIdle = isCallIdle();
    const hasCallStarted = wasCallIdle && !isIdle;
    wasCallIdle = isIdle;
    if (isVoice && hasCallStarted) {
      dismiss(); // which calls `syncWithStores` again
      return;
    }
    const nextVoiceId = isVoice && isIdle ? session.attachmentId : null;
    if (nextVoiceId === voiceId) return;
    const previousVoiceId = voiceId;
    voiceId = nextVoiceId;
    clearTimers();
    if (previousVoiceId === null) watchProximity();
    else if (nextVoiceId === null) unwatchProximity();
    else if (isAtEar) schedule(NEXT_MESSAGE_RESUME_DELAYS_MS, continueInEarpiece);
  }

  function watchProximity() {
    enableSensor();
    stopListening = onProximityChange(handleProximity);
  }

  function enableSensor() {
    setProximitySensorEnabled(true);
    keepScreenOn(true);
  }

  function unwatchProximity() {
    stopListening();
    const wasAtEar = isAtEar;
    isAtEar = false;
    if (!isCallIdle()) return;
    setProximitySensorEnabled(false);
    keepScreenOn(false);
    if (!wasAtEar) return;
    switchToSpeaker();
    void applyRoute(/* isEarpiece */ false); // the next song must not play in the earpiece
  }

  function switchToSpeaker() {
    setRoute('SPEAKER');
    clearCallAudioRoute();
    stopInCallAudio();
  }

  function handleProximity(isNear: boolean) {
    if (isNear === isAtEar || !isCallIdle()) return;
    isAtEar = isNear;
    clearTimers();
    const state = getPlayback();
    if (isAtEar) {
      startInCallAudio();
      setRoute('EARPIECE');
      void updateRoute(/* shouldResume */ state.isPlaying);
      if (!state.isPlaying && !isAtEnd(state)) toggle();
    } else {
      if (state.isPlaying) toggle();
      switchToSpeaker();
      void updateRoute(/* shouldResume */ false);
    }
  }

  async function updateRoute(shouldResume: boolean) {
    const isEarpiece = isAtEar;
    enableSensor(); // the route change has turned both off
    await applyRoute(isEarpiece);
    if (shouldResume && isAtEar === isEarpiece) schedule(RESUME_DELAYS_MS, resume);
  }

  function resume() {
    const state = getPlayback();
    if (isAtEar && !state.isPlaying && !isAtEnd(state)) toggle();
  }

  async function continueInEarpiece() {
    if (!isAtEar) return;
    await applyRoute(/* isEarpiece */ true);
    resume();
  }

  const unsubscribe = combineCleanups(
    useAudioPlaybackStore.subscribe(syncWithStores),
    useCallStore.subscribe(syncWithStores),
  );
  syncWithStores();
  return () => {
    unsubscribe();
    if (voiceId !== null) unwatchProximity();
    clearTimers();
  };
}
