/** Neither Tab nor a screen reader finds what is in an inert element. */
const hide = (element: unknown) => (element as HTMLElement | null)?.setAttribute('inert', '');
const show = (element: unknown) => (element as HTMLElement | null)?.removeAttribute('inert');

export const outOfReach = (isOut: boolean) => (isOut ? hide : show);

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
