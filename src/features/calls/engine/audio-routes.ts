import type { AudioRoute } from '@/model/types/calls';
import { darkenScreen, onProximityChange } from '@/platform/in-call-audio';
import { useCallStore } from '@/store/call-store';
import { setBluetoothDevice, setRoute, subscribeRouteChanges } from '../call-audio';
import {
  type AudioRouteReport,
  chooseOutput,
  type KnownOutputs,
  NO_OUTPUTS,
  toAudioRouteState,
} from './route-policy';

const call = useCallStore.getState;

let stopReports = () => {};
let stopEar = () => {};

export function applyRoute(audioRoute: AudioRoute) {
  setRoute(audioRoute);
  call().set({ audioRoute });
}

export function applyBluetoothDevice(id: string) {
  if (!setBluetoothDevice(id)) setRoute('BLUETOOTH');
  call().set({ audioRoute: 'BLUETOOTH', selectedBluetoothId: id });
}

export const toggleSpeaker = () => applyRoute(call().audioRoute === 'SPEAKER' ? 'EARPIECE' : 'SPEAKER');

/** Makes the audio output follow headsets that come and go, and a phone that is held to the ear. */
export function watchAudioRoutes() {
  stopWatchingAudioRoutes();
  stopEar = onProximityChange(createEarRule());
  let known: KnownOutputs = NO_OUTPUTS;
  stopReports = subscribeRouteChanges((report: AudioRouteReport) => {
    call().set(toAudioRouteState(report));
    const next = chooseOutput(known, report, call());
    known = report;
    if (!next) return;
    if ('deviceId' in next) applyBluetoothDevice(next.deviceId);
    else applyRoute(next.route);
  });
}

export function stopWatchingAudioRoutes() {
  stopReports();
  stopEar();
  stopReports = stopEar = () => {};
}

/** Turns the loudspeaker off while the phone is held to the ear, and back on afterwards if it was on. */
function createEarRule() {
  let hasSilencedSpeaker = false;
  return (isNear: boolean) => {
    const { phase, media, videoEnabled, audioRoute } = call();
    const hasPicture = media !== 'AUDIO' || videoEnabled;
    darkenScreen(isNear && !hasPicture);
    if ((phase !== 'active' && phase !== 'connecting') || hasPicture) return;
    if (isNear && audioRoute === 'SPEAKER') {
      applyRoute('EARPIECE');
      hasSilencedSpeaker = true;
    } else if (!isNear && hasSilencedSpeaker) {
      hasSilencedSpeaker = false;
      if (audioRoute === 'EARPIECE') applyRoute('SPEAKER');
    }
  };
}
