/** A phone has no tabs. */
export function tellTabsOfCall() {}

export const onCallInOtherTab = (_act: () => void) => () => {};
