/** Browsers have no camera app that a page could open. */
export const systemCamera = null;
