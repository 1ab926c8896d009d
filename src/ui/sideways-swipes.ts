/** Phones scroll a list under a sideways gesture by themselves. */
export const swipesSideways: object = {};
