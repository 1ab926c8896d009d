/** Only browsers have a back/forward cache. */
export const onEnterBackForwardCache = (_letGo: () => void): void => {};
