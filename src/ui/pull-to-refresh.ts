/** Whether lists support pull to refresh; elsewhere they need a button. */
export const SUPPORTS_PULL_TO_REFRESH = true;
