import type { Turn } from './cross-tab-lock';
import { isTaken, takeTurn } from './cross-tab-lock.web';
import { eventsBetweenTabs } from './other-tabs.web';

const begun = eventsBetweenTabs<null>('calls');

/** A call that comes in rings in all tabs; one that is placed is known to its own alone. */
export const tellTabsOfCall = () => begun.tell(null);

export const onCallInOtherTab = (act: () => void): (() => void) => begun.listen(act);

const silenced = eventsBetweenTabs<string>('silenced-calls');

/** Somebody answers or refuses the call here. The server may hear of it much later, after a question for the microphone. */
export const silenceTabs = silenced.tell;

export const onSilencedByTab = silenced.listen;

const CALL = 'call';
let turn: Turn | null = null;

/** Until it is let go, or the tab closes, other tabs can know where the person talks: for the server they are one device. */
export function keepCallInTab() {
  turn ??= takeTurn(CALL);
}

export function letCallGo() {
  turn?.end();
  turn = null;
}

/** Only for tabs without a call of their own, which would count, too. */
export const isCallInOtherTab = () => isTaken(CALL);
