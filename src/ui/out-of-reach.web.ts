/** Neither Tab nor a screen reader finds what is in an inert element. */
const hide = (element: unknown) => (element as HTMLElement | null)?.setAttribute('inert', '');
const show = (element: unknown) => (element as HTMLElement | null)?.removeAttribute('inert');

export const outOfReach = (isOut: boolean) => (isOut ? hide : show);
