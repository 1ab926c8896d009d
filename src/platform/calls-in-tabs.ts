/** Phones have no tabs. */
export function notifyTabsOfCall() {}

export const onCallInOtherTab = (_listener: () => void) => () => {};

export function silenceTabs(_callId: string) {}

export function onSilencedByTab(_listener: (callId: string) => void) {}

export function acquireCallLock() {}

export function releaseCallLock() {}

export const isCallInOtherTab = async (): Promise<boolean> => false;
