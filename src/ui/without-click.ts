/** Phones report a long press once. */
export function endPressWithoutClick() {}
