import type { RefObject } from 'react';

/** Only browsers tell. */
export const useIsInView = (_view: RefObject<unknown>): boolean | null => true;
