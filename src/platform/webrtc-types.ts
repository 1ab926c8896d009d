import type { Lens } from './camera-types';

export type CaptureDevice = 'microphone' | 'camera';

export interface CaptureOptions {
  audio?: boolean;
  video?: MediaTrackConstraints;
}

/** The result of a capture. The user may deny access to a device. */
export type CaptureResult = { stream: MediaStream } | { refused: CaptureDevice };

/** Browsers create a new track for another camera and end the previous one. */
export interface SwitchedCamera {
  track: MediaStreamTrack;
  lens: Lens;
}
