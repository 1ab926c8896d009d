import { type CallState, useCallStore } from '@/store/call-store';

/** Height of the minimised call's bar, below the system status bar. */
export const CALL_BAR_HEIGHT = 38;

export const hasRemoteVideo = ({ remoteVideoEnabled, remoteStream }: CallState): boolean =>
  remoteVideoEnabled && remoteStream !== null;

const isVideoFloating = (state: CallState): boolean =>
  state.minimized &&
  (state.phase === 'active' || state.phase === 'reconnecting') &&
  (state.videoEnabled || hasRemoteVideo(state));

/** Returns whether the minimised call is a floating window with video. */
export const useVideoFloating = (): boolean => useCallStore(isVideoFloating);

/** Returns the height that the minimised call's bar takes at the top of every screen. */
export const useCallBarOffset = (): number =>
  useCallStore((state) =>
    state.minimized && state.phase !== 'idle' && !isVideoFloating(state) ? CALL_BAR_HEIGHT : 0,
  );
