import type { AudioOutputButtonProps } from './audio-output-button-props';

/** Renders nothing: in a browser, the system chooses the audio output. */
export const AudioOutputButton = (_: AudioOutputButtonProps) => null;
