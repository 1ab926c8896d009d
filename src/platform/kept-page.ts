/** Only browsers keep pages. */
export const onPageKept = (_letGo: () => void): void => {};
