import { createAccountStore } from '@/core/account-store';
import type {
  AudioRoute,
  BluetoothAudioDevice,
  CallEndReason,
  CallMedia,
  CallPeer,
  CallPhase,
} from '@/model/types/calls';
import { onCallInOtherTab } from '@/platform/calls-in-tabs';
import { stopAll } from '@/tools/listeners';

/** The one call on the screen. After its end it stays readable until it is dismissed. */
export interface CallState {
  /** Null while a number that cannot be called is shown as busy. */
  callId: string | null;
  conversationId: string | null;
  direction: 'outgoing' | 'incoming' | null;
  peer: CallPeer | null;
  /** As it was placed; a camera that is switched on later changes nothing here. */
  media: CallMedia;
  phase: CallPhase;
  endReason: CallEndReason | null;
  /** Milliseconds since 1970. A recovery does not move it. */
  connectedAt: number | null;

  /** They belong to the call service, which also ends them. */
  localStream: MediaStream | null;
  remoteStream: MediaStream | null;
  /** The local picture comes from the back camera while this is its track. */
  backCameraTrackId: string | null;
  micEnabled: boolean;
  videoEnabled: boolean;
  /** As the other side last announced. */
  remoteAudioEnabled: boolean;
  remoteVideoEnabled: boolean;
  /** The other side has announced a camera in this call. */
  remoteVideoWasOn: boolean;

  audioRoute: AudioRoute;
  availableAudioRoutes: AudioRoute[];
  bluetoothDevices: BluetoothAudioDevice[];
  /** Empty: none. */
  selectedBluetoothId: string;
  audioMenuOpen: boolean;
  minimized: boolean;
}

interface CallStore extends CallState {
  set(change: Partial<CallState>): void;
  reset(): void;
}

const NO_CALL: CallState = {
  callId: null,
  conversationId: null,
  direction: null,
  peer: null,
  media: 'AUDIO',
  phase: 'idle',
  endReason: null,
  connectedAt: null,
  localStream: null,
  remoteStream: null,
  backCameraTrackId: null,
  micEnabled: true,
  videoEnabled: false,
  remoteAudioEnabled: true,
  remoteVideoEnabled: false,
  remoteVideoWasOn: false,
  audioRoute: 'EARPIECE',
  availableAudioRoutes: ['EARPIECE', 'SPEAKER'],
  bluetoothDevices: [],
  selectedBluetoothId: '',
  audioMenuOpen: false,
  minimized: false,
};

/** It rings, or people talk. */
export const isInCall = ({ phase }: CallState = useCallStore.getState()): boolean =>
  phase !== 'idle' && phase !== 'ended';

/** It lies over every screen. */
export const isCallInFront = ({ phase, minimized }: CallState): boolean => phase !== 'idle' && !minimized;

/** As soon as it rings, here or at the other person, in this tab or another one. Returns what stops the listening. */
export function onCallBegin(act: () => void) {
  return stopAll(
    onCallInOtherTab(act),
    useCallStore.subscribe((now, before) => {
      if (isInCall(now) && !isInCall(before)) act();
    }),
  );
}

/** Only the call service writes it. */
export const useCallStore = createAccountStore<CallStore>((set) => ({
  ...NO_CALL,
  set: (change) => set(change),
  reset: () => set(NO_CALL),
}));
