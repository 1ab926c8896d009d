/** Only browsers ask before closing a page. */
export function askBeforeLeaving(_asks: boolean) {}
