import type { AudioRoute, CallMedia, CallPeer, LocalCallRecord } from '@/model/types/calls';
import { onSessionEnding } from '@/store/auth-store';
import { useCallStore } from '@/store/call-store';

/** Resolves when it rings there, has ended, or was not placed. */
export async function startCall(_conversationId: string, _peer: CallPeer, _media: CallMedia) {}

/** Without an id: the call that rings here. */
export async function acceptCall(_callId?: string) {}

export function declineCall(_callId?: string) {}

export function hangUp() {}

/** Calls whoever has the number, or shows it as busy. */
export async function dialPhoneNumber(_phone: string, _media: CallMedia) {}

/** Ends whatever call is in progress on this device, at once and without telling anybody. */
export function forceEndCall() {}

/** The end has been on the screen long enough. */
export function dismissEndedCall() {}

export const setMinimized = (minimized: boolean) => useCallStore.getState().set({ minimized });

/** Whoever registers takes the place of the former listener. */
export function setFinishedCallListener(_listener: (call: LocalCallRecord) => void) {}

export function toggleMicrophone() {}

export async function toggleCamera() {}

export function flipCamera() {}

export async function switchMicrophoneDevice() {}

export function applyRoute(_route: AudioRoute) {}

export function applyBluetoothDevice(_id: string) {}

export function toggleSpeaker() {}

export const setAudioMenuOpen = (audioMenuOpen: boolean) => useCallStore.getState().set({ audioMenuOpen });

onSessionEnding(forceEndCall);
