/** Browsers have none that a page could open. */
export const systemCamera = null;
