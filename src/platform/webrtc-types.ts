import type { Lens } from './camera-types';

export type CaptureDevice = 'microphone' | 'camera';

export interface CaptureWish {
  audio?: boolean;
  video?: MediaTrackConstraints;
}

/** The result of a capture. The user may deny access to a device. */
export type Capture = { stream: MediaStream } | { refused: CaptureDevice };

/** Browsers create a new track for another camera and end the previous one. */
export interface TurnedCamera {
  track: MediaStreamTrack;
  lens: Lens;
}
