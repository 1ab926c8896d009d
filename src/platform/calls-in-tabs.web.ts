import { createCrossTabChannel } from './cross-tab-channel.web';
import type { HeldLock } from './cross-tab-lock';
import { acquireCrossTabLock, isCrossTabLockHeld } from './cross-tab-lock.web';

const callChannel = createCrossTabChannel<null>('calls');

/** Notifies other tabs of an outgoing call. An incoming one rings in all tabs anyway. */
export const notifyTabsOfCall = () => callChannel.send(null);

export const onCallInOtherTab = (listener: () => void): (() => void) => callChannel.listen(listener);

const silenceChannel = createCrossTabChannel<string>('silenced-calls');

/** Silences other tabs: the server may learn of the answer much later, after the microphone prompt. */
export const silenceTabs = silenceChannel.send;

export const onSilencedByTab = silenceChannel.listen;

const CALL_LOCK = 'call';
let callLock: HeldLock | null = null;

/**
 * Marks the tab with the call until `releaseCallLock`, or until it closes. To the server, all tabs are one device.
 */
export function acquireCallLock() {
  callLock ??= acquireCrossTabLock(CALL_LOCK);
}

export function releaseCallLock() {
  callLock?.release();
  callLock = null;
}

/** Only for tabs without a call of their own, which would count, too. */
export const isCallInOtherTab = () => isCrossTabLockHeld(CALL_LOCK);
