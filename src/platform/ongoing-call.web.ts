/** A page keeps its microphone in the background by itself. */
export function onOngoingCallPress(_listener: () => void) {}
export function showOngoingCall(_name: string, _isVideo: boolean) {}
export function hideOngoingCall() {}
