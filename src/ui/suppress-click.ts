/** Phones report a long press only once. */
export function suppressClickAfterPress() {}

/** A phone's buttons release a touch that drags them. */
export function suppressClickAfterDrag() {}
