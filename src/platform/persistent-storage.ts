/** Phones keep what an app stores. */
export function requestPersistentStorage() {}
