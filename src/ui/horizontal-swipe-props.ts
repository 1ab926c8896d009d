/** Phones scroll a list under a horizontal gesture on their own. */
export const horizontalSwipeProps: object = {};
