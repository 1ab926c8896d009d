import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export type Lens = 'back' | 'front';

export interface CameraProps {
  ref: Ref<CameraHandle>;
  style?: StyleProp<ViewStyle>;
  lens: Lens;
  /** A note is a small square video that goes on while the lens changes. Photos need no microphone. */
  takes: 'photo' | 'video' | 'note';
  /** Fills its place and is cut there, instead of being seen whole. */
  isCropped?: boolean;
  isPaused?: boolean;
  /** The flash shines all the time. */
  isLit?: boolean;
  onChange(state: CameraState): void;
  onError(error: Error): void;
}

export interface CameraState {
  isReady: boolean;
  /** By the person, or there is none. */
  isRefused: boolean;
  /** Whether the camera may hear. Null until that is known. */
  canHear: boolean | null;
  hasFlash: boolean;
  hasOtherLens: boolean;
}

export const CLOSED_CAMERA: CameraState = {
  isReady: false,
  isRefused: false,
  canHear: null,
  hasFlash: false,
  hasOtherLens: false,
};

export interface CameraHandle {
  /** The address of a JPEG. */
  takePhoto(withFlash: boolean): Promise<string>;
  /** Null when the person does not let the app hear him. */
  startVideo(limits?: VideoLimits): Promise<VideoRecorder | null>;
}

/** The recording ends by itself when it reaches one of them. */
export interface VideoLimits {
  seconds: number;
  bytes: number;
}

export interface RecordedVideo {
  uri: string;
  mime: string;
  /** It ends where the microphone has gone, and not where somebody wanted it to. */
  isCutOff?: boolean;
}

/** A recording that runs. */
export interface VideoRecorder {
  /** There when it has ended, by a limit too; fails with the recorder. Never there for a cancelled one. */
  video: Promise<RecordedVideo>;
  stop(): Promise<void>;
  /** Keeps nothing. */
  cancel(): Promise<void>;
}
