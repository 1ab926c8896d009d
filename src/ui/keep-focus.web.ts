/** A click would take the focus and the selection away from the text field. */
export const keepFocusOnPress: object = {
  onMouseDown: (event: Event) => event.preventDefault(),
};
