import { createCrossTabChannel } from './cross-tab-channel.web';
import type { HeldLock } from './cross-tab-lock';
import { acquireCrossTabLock, isCrossTabLockHeld } from './cross-tab-lock.web';

const begun = createCrossTabChannel<null>('calls');

/** Notifies other tabs of an outgoing call. An incoming one rings in all tabs anyway. */
export const notifyTabsOfCall = () => begun.send(null);

export const onCallInOtherTab = (act: () => void): (() => void) => begun.listen(act);

const silenced = createCrossTabChannel<string>('silenced-calls');

/** Silences other tabs: the server may learn of the answer much later, after the microphone prompt. */
export const silenceTabs = silenced.send;

export const onSilencedByTab = silenced.listen;

const CALL = 'call';
let turn: HeldLock | null = null;

/**
 * Marks the tab with the call until `releaseCallLock`, or until it closes. To the server, all tabs are one device.
 */
export function acquireCallLock() {
  turn ??= acquireCrossTabLock(CALL);
}

export function releaseCallLock() {
  turn?.release();
  turn = null;
}

/** Only for tabs without a call of their own, which would count, too. */
export const isCallInOtherTab = () => isCrossTabLockHeld(CALL);
