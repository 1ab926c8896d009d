export const VIDEO_FRAME_TIMEOUT_MS = 8000;

export interface VideoFrame {
  /** A JPEG in base64. */
  jpegB64: string;
  width: number;
  height: number;
  /** Of the video; 0 where its player cannot tell. */
  durationSeconds: number;
  /** Null where the player cannot tell. */
  hasSound: boolean | null;
}

export interface VideoFrameWish {
  /** The frame at this moment, or in the middle of a clip that is shorter than twice of that. */
  atSeconds: number;
  /** In pixels, of the frame's longer side. */
  maxSide: number;
  /** From 0 to 1. */
  quality: number;
}
