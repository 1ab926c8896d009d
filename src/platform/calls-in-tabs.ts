/** Phones have no tabs. */
export function tellTabsOfCall() {}

export const onCallInOtherTab = (_act: () => void) => () => {};

export function silenceTabs(_callId: string) {}

export function onSilencedByTab(_act: (callId: string) => void) {}

export function keepCallInTab() {}

export function letCallGo() {}

export const isCallInOtherTab = async (): Promise<boolean> => false;
