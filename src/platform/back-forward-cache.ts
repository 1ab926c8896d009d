/** Only browsers have a back/forward cache. */
export const onEnterBackForwardCache = (_releaseLocks: () => void): void => {};
