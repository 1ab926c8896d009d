/** Whether lists support pull to refresh; elsewhere they need a button. */
export const HAS_PULL = true;
