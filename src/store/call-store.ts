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
import { combineCleanups } from '@/tools/listeners';

/** The current call. Stays readable after its end until it is dismissed. */
export interface CallState {
  /** Null while a phone number without a user is displayed as busy. */
  callId: string | null;
  conversationId: string | null;
  direction: 'outgoing' | 'incoming' | null;
  peer: CallPeer | null;
  /** As the call was placed; switching on a camera later does not change it. */
  media: CallMedia;
  phase: CallPhase;
  endReason: CallEndReason | null;
  /** In milliseconds since the epoch. Recovering the connection does not change it. */
  connectedAt: number | null;

  /** Owned by the call service, which also stops them. */
  localStream: MediaStream | null;
  remoteStream: MediaStream | null;
  /** The local video comes from the back camera while this is its track. */
  backCameraTrackId: string | null;
  micEnabled: boolean;
  videoEnabled: boolean;
  /** As last announced by the other side. */
  remoteAudioEnabled: boolean;
  remoteVideoEnabled: boolean;
  /** Whether the other side has announced a camera during this call. */
  remoteVideoWasOn: boolean;

  audioRoute: AudioRoute;
  availableAudioRoutes: AudioRoute[];
  bluetoothDevices: BluetoothAudioDevice[];
  /** Empty for none. */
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

/** Returns whether a call is ringing or in progress. */
export const isInCall = ({ phase }: CallState = useCallStore.getState()): boolean =>
  phase !== 'idle' && phase !== 'ended';

/** Returns whether the call covers every screen. */
export const isCallInFront = ({ phase, minimized }: CallState): boolean => phase !== 'idle' && !minimized;

/**
 * Runs `callback` as soon as an incoming or outgoing call rings, in this tab or another one. Returns a
 * function that stops listening.
 */
export function onCallStart(callback: () => void) {
  return combineCleanups(
    onCallInOtherTab(callback),
    useCallStore.subscribe((state, previous) => {
      if (isInCall(state) && !isInCall(previous)) callback();
    }),
  );
}

/** Written only by the call service. */
export const useCallStore = createAccountStore<CallStore>((set) => ({
  ...NO_CALL,
  set: (change) => set(change),
  reset: () => set(NO_CALL),
}));
