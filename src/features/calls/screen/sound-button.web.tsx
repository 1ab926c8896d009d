import type { SoundButtonProps } from './sound-button-props';

/** Renders nothing: in a browser, the system chooses the audio output. */
export const SoundButton = (_: SoundButtonProps) => null;
