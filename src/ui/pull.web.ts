export const HAS_PULL = false;
