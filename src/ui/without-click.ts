/** Phones report a long press once. */
export function endPressWithoutClick() {}

/** A phone's buttons let go of a finger that drags them. */
export function endDragWithoutClick() {}
