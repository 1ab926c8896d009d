import type { CallState } from '@/store/call-store';
import { hasRemoteVideo } from '../minimized-call';

export const showsRemoteVideo = (state: CallState): boolean =>
  state.phase === 'active' && hasRemoteVideo(state);

/** Everything else uses the layout of an audio call. */
export const isVideoLayout = (state: CallState): boolean =>
  state.phase === 'active' && (state.videoEnabled || hasRemoteVideo(state));

export const hasRemoteSwitchedCameraOff = (state: CallState): boolean =>
  isVideoLayout(state) && !state.remoteVideoEnabled && state.remoteVideoWasOn;

export const showsOwnVideo = (state: CallState): boolean =>
  state.phase === 'active' && state.videoEnabled && state.localStream !== null;

export const canBeMinimized = ({ phase }: CallState): boolean => phase !== 'incoming' && phase !== 'ended';

/** Two outputs are toggled; more open a menu. */
export const hasAudioMenu = ({ availableAudioRoutes }: CallState): boolean => availableAudioRoutes.length > 2;

export const selectedBluetoothDevice = ({ audioRoute, bluetoothDevices, selectedBluetoothId }: CallState) =>
  audioRoute === 'BLUETOOTH'
    ? (bluetoothDevices.find(({ id }) => id === selectedBluetoothId) ?? bluetoothDevices[0] ?? null)
    : null;

const END_SCREEN_MS = 2000;
const CONNECTION_LOST_SCREEN_MS = 6000;

/** Returns how long the end of a call is displayed, or null before it has ended. */
export function getEndScreenDuration({ phase, endReason, connectedAt }: CallState): number | null {
  if (phase !== 'ended') return null;
  return endReason === 'FAILED' && connectedAt !== null ? CONNECTION_LOST_SCREEN_MS : END_SCREEN_MS;
}
