/** For what is pressed while a text field has the focus. On phones a press leaves the field alone. */
export const keepFocusOnPress: object = {};
