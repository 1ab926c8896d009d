import type { RefObject } from 'react';

/** Only browsers report this. */
export const useIsInView = (_view: RefObject<unknown>): boolean | null => true;
