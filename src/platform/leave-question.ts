/** Only browsers ask before they close something. */
export function askBeforeLeaving(_asks: boolean) {}
