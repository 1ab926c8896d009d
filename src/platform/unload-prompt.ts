/** Only browsers ask before closing a page. */
export function setUnloadPrompt(_isEnabled: boolean) {}
