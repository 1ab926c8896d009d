/** Neither Tab nor a screen reader reaches the content of an inert element. */
const setInert = (element: unknown) => (element as HTMLElement | null)?.setAttribute('inert', '');
const removeInert = (element: unknown) => (element as HTMLElement | null)?.removeAttribute('inert');

export const inertRef = (isInert: boolean) => (isInert ? setInert : removeInert);

/**
 * For something that is completely covered. Uses a style that is not inherited: Chromium may keep treating
 * the rows of a chat as inert or hidden after their container no longer is.
 */
export const coveredRef = (isCovered: boolean) => (element: unknown) => {
  const style = (element as HTMLElement | null)?.style;
  // Whatever covers it is still moving in.
  style?.setProperty('transition', 'content-visibility 0.3s allow-discrete');
  style?.setProperty('content-visibility', isCovered ? 'hidden' : 'visible');
};

const applyLock = (element: unknown) => {
  setInert(element);
  (element as HTMLElement | null)?.style.setProperty('visibility', 'hidden');
};
const removeLock = (element: unknown) => {
  removeInert(element);
  (element as HTMLElement | null)?.style.removeProperty('visibility');
};

/** Also keeps it from being selected, printed or found by the browser's search. */
export const lockedRef = (isLocked: boolean) => (isLocked ? applyLock : removeLock);
