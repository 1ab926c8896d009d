/** Only browsers ask before they close something. */
export function useSuppressUnloadPrompt() {}
