import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export type Lens = 'back' | 'front';

export interface CameraProps {
  ref: Ref<CameraHandle>;
  style?: StyleProp<ViewStyle>;
  lens: Lens;
  /** A "note" is a small square video that continues when the lens changes. Photos need no microphone. */
  mode: 'photo' | 'video' | 'note';
  /** Fills the view and is cropped, instead of being fully visible. */
  isCropped?: boolean;
  isPaused?: boolean;
  /** Keeps the flash on continuously. */
  isTorchOn?: boolean;
  onChange(state: CameraState): void;
  onError(error: Error): void;
}

export interface CameraState {
  isReady: boolean;
  /** The user denied access, or there is no camera. */
  isUnavailable: boolean;
  /** Whether the microphone can be used. Null until that is known. */
  canUseMicrophone: boolean | null;
  hasFlash: boolean;
  hasOtherLens: boolean;
}

export const CLOSED_CAMERA: CameraState = {
  isReady: false,
  isUnavailable: false,
  canUseMicrophone: null,
  hasFlash: false,
  hasOtherLens: false,
};

export interface CameraHandle {
  /** Returns the URI of a JPEG. */
  takePhoto(withFlash: boolean): Promise<string>;
  /** Returns null if the user denies access to the microphone. */
  startVideo(limits?: VideoLimits): Promise<VideoRecorder | null>;
}

/** The recording stops automatically when it reaches either limit. */
export interface VideoLimits {
  seconds: number;
  bytes: number;
}

export interface RecordedVideo {
  uri: string;
  mime: string;
  /** The recording ended because the microphone was disconnected, not because the user stopped it. */
  isCutOff?: boolean;
}

/** A running recording. */
export interface VideoRecorder {
  /** Resolves when the recording ends, rejects if the recorder fails, and never settles if cancelled. */
  video: Promise<RecordedVideo>;
  stop(): Promise<void>;
  /** Discards the recording. */
  cancel(): Promise<void>;
}
