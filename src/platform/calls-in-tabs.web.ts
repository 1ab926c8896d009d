import type { Turn } from './cross-tab-lock';
import { isTaken, takeTurn } from './cross-tab-lock.web';
import { eventsBetweenTabs } from './other-tabs.web';

const begun = eventsBetweenTabs<null>('calls');

/** Notifies other tabs of an outgoing call. An incoming one rings in all tabs anyway. */
export const tellTabsOfCall = () => begun.tell(null);

export const onCallInOtherTab = (act: () => void): (() => void) => begun.listen(act);

const silenced = eventsBetweenTabs<string>('silenced-calls');

/** Silences other tabs: the server may learn of the answer much later, after the microphone prompt. */
export const silenceTabs = silenced.tell;

export const onSilencedByTab = silenced.listen;

const CALL = 'call';
let turn: Turn | null = null;

/**
 * Marks the tab with the call until `letCallGo`, or until it closes. To the server, all tabs are one device.
 */
export function keepCallInTab() {
  turn ??= takeTurn(CALL);
}

export function letCallGo() {
  turn?.end();
  turn = null;
}

/** Only for tabs without a call of their own, which would count, too. */
export const isCallInOtherTab = () => isTaken(CALL);
