import type { AudioRoute, CallMedia } from '@/model/types/calls';
import { lockAudioModeForCall } from '@/platform/audio-mode';
import { startRingbackTone, startRinging, stopRingbackTone, stopRinging } from '@/platform/call-sound';
import {
  chooseHeadset,
  forceSpeaker,
  keepScreenOn,
  onAudioDevicesChange,
  setProximitySensorEnabled,
  startInCallAudio,
  stopInCallAudio,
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

/**
 * `native-push` has set the output, so the selected device reported by the library behind `in-call-audio` is
 * wrong.
 */
let isRoutedNatively = false;

export function startCallAudioSession(media: CallMedia) {
  const isVideo = media === 'VIDEO';
  lockAudioModeForCall(/* isLive */ true);
  startInCallAudio(isVideo ? 'video' : 'audio');
  setRoute(isVideo ? 'SPEAKER' : 'EARPIECE');
  keepScreenOn(isVideo);
  setProximitySensorEnabled(!isVideo);
}

/** For a call that now has video. */
export function switchScreenPolicyToVideo() {
  keepScreenOn(true);
  setProximitySensorEnabled(false);
}

export function stopCallAudioSession() {
  clearCallAudioRoute();
  setProximitySensorEnabled(false);
  keepScreenOn(false);
  stopInCallAudio();
  lockAudioModeForCall(/* isLive */ false);
}

/** Uses `native-push`, which knows more devices, or `in-call-audio` in builds without that module. */
export function setRoute(route: AudioRoute) {
  if (setCallAudioRoute(route)) isRoutedNatively = true;
  else if (route === 'SPEAKER' || route === 'EARPIECE') forceSpeaker(route === 'SPEAKER');
  else chooseHeadset(route);
}

/** Returns false without the native module, the only one that can tell Bluetooth devices apart. */
export const setBluetoothDevice = setCallAudioDevice;

/** Sets the route afterwards, because starting a tone may change it. */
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

/** With the native module, the first report comes immediately. */
export function subscribeRouteChanges(listener: (report: AudioRouteReport) => void): () => void {
  const subscription = watchCallAudioRoutes(({ available, selected, bluetooth, selectedId }) => {
    listener({
      ...toRoutes(available, selected),
      isSelectionConfirmed: parseRoute(selected) !== undefined,
      bluetooth: bluetooth ?? [],
      selectedId: selectedId ?? '',
    });
  });
  if (subscription) return () => subscription.remove();
  return onAudioDevicesChange(({ availableAudioDeviceList, selectedAudioDevice }) =>
    listener({
      ...toRoutes(parseNames(availableAudioDeviceList), selectedAudioDevice),
      isSelectionConfirmed: !isRoutedNatively,
      bluetooth: [],
      selectedId: '',
    }),
  );
}

const parseRoute = (name: string): AudioRoute | undefined =>
  Object.hasOwn(ROUTES, name) ? ROUTES[name] : undefined;

const toRoutes = (names: string[], selected: string) => ({
  available: names.flatMap((name) => parseRoute(name) ?? []),
  selected: parseRoute(selected) ?? ('EARPIECE' as const),
});

function parseNames(text: string): string[] {
  try {
    const names = JSON.parse(text);
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [];
  } catch {
    return [];
  }
}
