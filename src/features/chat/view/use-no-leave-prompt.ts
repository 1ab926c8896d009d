/** Only browsers ask before they close something. */
export function useNoLeavePrompt() {}
