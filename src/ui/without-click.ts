/** Phones report a long press only once. */
export function endPressWithoutClick() {}

/** A phone's buttons release a touch that drags them. */
export function endDragWithoutClick() {}
