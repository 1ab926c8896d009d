import type { AudioRoute, CallMedia } from '@/model/types/calls';
import { leaveAudioModeToCall } from '@/platform/audio-mode';
import { startRingbackTone, startRinging, stopRingbackTone, stopRinging } from '@/platform/call-sound';
import {
  chooseHeadset,
  forceSpeaker,
  keepScreenOn,
  onAudioDevicesChange,
  startInCallAudio,
  stopInCallAudio,
  watchEar,
} from '@/platform/in-call-audio';
import {
  clearCallAudioRoute,
  setCallAudioDevice,
  setCallAudioRoute,
  shouldVibrateForIncomingCall,
  startCallRingback,
  startCallRingtone,
  stopCallRingback,
  stopCallRingtone,
  watchCallAudioRoutes,
} from '@/session/native-push';
import type { AudioRouteReport } from './engine/route-policy';

const ROUTES: Record<string, AudioRoute> = {
  EARPIECE: 'EARPIECE',
  SPEAKER: 'SPEAKER',
  SPEAKER_PHONE: 'SPEAKER',
  WIRED_HEADSET: 'WIRED_HEADSET',
  BLUETOOTH: 'BLUETOOTH',
};

/** `native-push` has set the output: what the library behind `in-call-audio` takes for the selected one is wrong now. */
let isRoutedNatively = false;

export function startCallAudioSession(media: CallMedia) {
  const isVideo = media === 'VIDEO';
  leaveAudioModeToCall(true);
  startInCallAudio(isVideo ? 'video' : 'audio');
  setRoute(isVideo ? 'SPEAKER' : 'EARPIECE');
  keepScreenOn(isVideo);
  watchEar(!isVideo);
}

/** For a call that has got a picture. */
export function switchScreenPolicyToVideo() {
  keepScreenOn(true);
  watchEar(false);
}

export function stopCallAudioSession() {
  clearCallAudioRoute();
  watchEar(false);
  keepScreenOn(false);
  stopInCallAudio();
  leaveAudioModeToCall(false);
}

/** By `native-push`, which knows more devices; in a build without that module by `in-call-audio`. */
export function setRoute(route: AudioRoute) {
  if (setCallAudioRoute(route)) isRoutedNatively = true;
  else if (route === 'SPEAKER' || route === 'EARPIECE') forceSpeaker(route === 'SPEAKER');
  else chooseHeadset(route);
}

/** False without the native module, which alone can tell Bluetooth devices apart. */
export const setBluetoothDevice = setCallAudioDevice;

/** Starting a tone may change the way of the sound. */
export function startRingback(route: AudioRoute = 'EARPIECE') {
  if (!startCallRingback()) startRingbackTone();
  setRoute(route);
}

export function stopRingback() {
  stopCallRingback();
  stopRingbackTone();
}

export function startRingtone(callId: string) {
  startCallRingtone();
  startRinging(shouldVibrateForIncomingCall(), callId);
}

export function stopRingtone() {
  stopRinging();
  stopCallRingtone();
}

/** With the native module the first report comes at once. */
export function subscribeRouteChanges(listener: (report: AudioRouteReport) => void): () => void {
  const watch = watchCallAudioRoutes(({ available, selected, bluetooth, selectedId }) => {
    listener({
      ...toRoutes(available, selected),
      selectedIsReal: routeOf(selected) !== undefined,
      bluetooth: bluetooth ?? [],
      selectedId: selectedId ?? '',
    });
  });
  if (watch) return () => watch.remove();
  return onAudioDevicesChange(({ availableAudioDeviceList, selectedAudioDevice }) =>
    listener({
      ...toRoutes(readNames(availableAudioDeviceList), selectedAudioDevice),
      selectedIsReal: !isRoutedNatively,
      bluetooth: [],
      selectedId: '',
    }),
  );
}

const routeOf = (name: string): AudioRoute | undefined =>
  Object.hasOwn(ROUTES, name) ? ROUTES[name] : undefined;

const toRoutes = (names: string[], selected: string) => ({
  available: names.flatMap((name) => routeOf(name) ?? []),
  selected: routeOf(selected) ?? ('EARPIECE' as const),
});

function readNames(text: string): string[] {
  try {
    const names = JSON.parse(text);
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [];
  } catch {
    return [];
  }
}
