import type { SoundButtonProps } from './sound-button-props';

/** No button: in a browser the system chooses where the call is heard. */
export const SoundButton = (_: SoundButtonProps) => null;
