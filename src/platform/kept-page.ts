/** Only browsers have a back/forward cache. */
export const onPageKept = (_letGo: () => void): void => {};
