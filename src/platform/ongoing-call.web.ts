/** A page can use its microphone in the background anyway. */
export function onOngoingCallPress(_listener: () => void) {}
export function showOngoingCall(_name: string, _isVideo: boolean) {}
export function hideOngoingCall() {}
