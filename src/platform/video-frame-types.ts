export const VIDEO_FRAME_TIMEOUT_MS = 8000;

export interface VideoFrame {
  /** A JPEG in base64. */
  jpegB64: string;
  width: number;
  height: number;
  /** The duration of the video; 0 if the player does not know it. */
  durationSeconds: number;
  /** Null if the player does not know it. */
  hasSound: boolean | null;
}

export interface VideoFrameOptions {
  /** The position of the frame. For a clip shorter than twice this time, the middle is used. */
  atSeconds: number;
  /** The longer side of the frame, in pixels. */
  maxSide: number;
  /** From 0 to 1. */
  quality: number;
}
