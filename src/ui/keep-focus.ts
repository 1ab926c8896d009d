/** For buttons that are used while a text field has the focus. On phones, a tap does not affect the field. */
export const keepFocusOnPress: object = {};
