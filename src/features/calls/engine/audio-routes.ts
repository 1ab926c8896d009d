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

const getCallState = useCallStore.getState;

let stopRouteReports = () => {};
let stopProximityReports = () => {};

export function applyRoute(audioRoute: AudioRoute) {
  setRoute(audioRoute);
  getCallState().set({ audioRoute });
}

export function applyBluetoothDevice(id: string) {
  if (!setBluetoothDevice(id)) setRoute('BLUETOOTH');
  getCallState().set({ audioRoute: 'BLUETOOTH', selectedBluetoothId: id });
}

export const toggleSpeaker = () =>
  applyRoute(getCallState().audioRoute === 'SPEAKER' ? 'EARPIECE' : 'SPEAKER');

/** Makes the audio output follow headsets that come and go, and a phone that is held to the ear. */
export function watchAudioRoutes() {
  stopWatchingAudioRoutes();
  stopProximityReports = onProximityChange(createProximityHandler());
  let lastReport: KnownOutputs = NO_OUTPUTS;
  stopRouteReports = subscribeRouteChanges((report: AudioRouteReport) => {
    getCallState().set(toAudioRouteState(report));
    const nextOutput = chooseOutput(lastReport, report, getCallState());
    lastReport = report;
    if (!nextOutput) return;
    if ('deviceId' in nextOutput) applyBluetoothDevice(nextOutput.deviceId);
    else applyRoute(nextOutput.route);
  });
}

export function stopWatchingAudioRoutes() {
  stopRouteReports();
  stopProximityReports();
  stopRouteReports = stopProximityReports = () => {};
}

/** Turns the loudspeaker off while the phone is held to the ear, and back on afterwards if it was on. */
function createProximityHandler() {
  let shouldRestoreSpeaker = false;
  return (isNear: boolean) => {
    const { phase, media, videoEnabled, audioRoute } = getCallState();
    const hasVideo = media !== 'AUDIO' || videoEnabled;
    darkenScreen(isNear && !hasVideo);
    const canSwitchSpeaker = !hasVideo && (phase === 'active' || phase === 'connecting');
    if (!canSwitchSpeaker) return;
    if (isNear && audioRoute === 'SPEAKER') {
      applyRoute('EARPIECE');
      shouldRestoreSpeaker = true;
    } else if (!isNear && shouldRestoreSpeaker) {
      shouldRestoreSpeaker = false;
      if (audioRoute === 'EARPIECE') applyRoute('SPEAKER');
    }
  };
}
