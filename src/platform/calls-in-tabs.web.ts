import { createCrossTabChannel } from './cross-tab-channel.web';
import type { CrossTabLock } from './cross-tab-lock';
import { acquireCrossTabLock, isCrossTabLockHeld } from './cross-tab-lock.web';

const callChannel = createCrossTabChannel<null>('calls');

/** Notifies other tabs of an outgoing call. An incoming one rings in all tabs anyway. */
export const notifyTabsOfCall = () => callChannel.send(null);

export const onCallInOtherTab = (listener: () => void): (() => void) => callChannel.listen(listener);

const silenceChannel = createCrossTabChannel<string>('silenced-calls');

/**
 * Stops the ringing in other tabs. The server may learn much later that the call was answered, after the
 * microphone prompt.
 */
export const silenceTabs = silenceChannel.send;

export const onSilencedByTab = silenceChannel.listen;

const CALL_LOCK = 'call';
let callLock: CrossTabLock | null = null;

/**
 * Marks the tab with the call until `releaseCallLock`, or until it closes. To the server, all tabs are one
 * device.
 */
export function acquireCallLock() {
  callLock ??= acquireCrossTabLock(CALL_LOCK);
}

export function releaseCallLock() {
  callLock?.release();
  callLock = null;
}

/** Call this only while this tab has no call, because its own lock would count, too. */
export const isCallInOtherTab = () => isCrossTabLockHeld(CALL_LOCK);
