import type { CallState } from '@/store/call-store';
import { hasRemoteVideo } from '../minimized-call';

export const showsRemoteVideo = (state: CallState): boolean =>
  state.phase === 'active' && hasRemoteVideo(state);

/** Everything else is drawn like a call without pictures. */
export const isVideoLayout = (state: CallState): boolean =>
  state.phase === 'active' && (state.videoEnabled || hasRemoteVideo(state));

export const showsOwnVideo = (state: CallState): boolean =>
  state.phase === 'active' && state.videoEnabled && state.localStream !== null;

export const canBeMinimized = ({ phase }: CallState): boolean => phase !== 'incoming' && phase !== 'ended';

/** Two outputs take turns, more have a menu. */
export const hasManyRoutes = ({ availableAudioRoutes }: CallState): boolean =>
  availableAudioRoutes.length > 2;

export const selectedBluetoothDevice = ({ audioRoute, bluetoothDevices, selectedBluetoothId }: CallState) =>
  audioRoute === 'BLUETOOTH'
    ? (bluetoothDevices.find(({ id }) => id === selectedBluetoothId) ?? bluetoothDevices[0] ?? null)
    : null;
