import type { Lens } from './camera-types';

export type CaptureDevice = 'microphone' | 'camera';

export interface CaptureWish {
  audio?: boolean;
  video?: MediaTrackConstraints;
}

/** What a capture came to: the person may keep a device to himself. */
export type Capture = { stream: MediaStream } | { refused: CaptureDevice };

/** A browser makes a new track for another camera, and the former one is over. */
export interface TurnedCamera {
  track: MediaStreamTrack;
  lens: Lens;
}
