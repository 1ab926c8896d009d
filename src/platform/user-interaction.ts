/** Always true: an app is opened to be used. */
export const useHasInteracted = (): boolean => true;
