import type { SoundButtonProps } from './sound-button-props';

/** The system leads a browser's sound. */
export const SoundButton = (_: SoundButtonProps) => null;
