/** Browsers leave the choice to the system. */
export async function applyBaseAudioMode(): Promise<void> {}

export async function applyPlaybackRouteAudioMode(_isAtEar: boolean): Promise<void> {}

export async function applyRecordingAudioMode(): Promise<void> {}

export function lockAudioModeForCall(_isLive: boolean) {}
