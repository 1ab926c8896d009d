/** Neither Tab nor a screen reader finds what is in an inert element. */
const hide = (element: unknown) => (element as HTMLElement | null)?.setAttribute('inert', '');
const show = (element: unknown) => (element as HTMLElement | null)?.removeAttribute('inert');

export const outOfReach = (isOut: boolean) => (isOut ? hide : show);

/**
 * For what is covered altogether. Chromium may go on taking the rows of a chat for inert, or for hidden, after their
 * surroundings are neither any more: this is no style that they inherit.
 */
export const outOfSight = (isOut: boolean) => (element: unknown) => {
  const style = (element as HTMLElement | null)?.style;
  style?.setProperty('transition', 'content-visibility 0.3s allow-discrete'); // what covers it is still on its way
  style?.setProperty('content-visibility', isOut ? 'hidden' : 'visible');
};

const lockAway = (element: unknown) => {
  hide(element);
  (element as HTMLElement | null)?.style.setProperty('visibility', 'hidden');
};
const giveBack = (element: unknown) => {
  show(element);
  (element as HTMLElement | null)?.style.removeProperty('visibility');
};

/** Not even to be selected, printed or found by the browser's search. */
export const lockedAway = (isLocked: boolean) => (isLocked ? lockAway : giveBack);
