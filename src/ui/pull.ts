/** Lists are renewed by pulling them down; elsewhere they need a button. */
export const HAS_PULL = true;
