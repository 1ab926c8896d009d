export const SUPPORTS_PULL_TO_REFRESH = false;
