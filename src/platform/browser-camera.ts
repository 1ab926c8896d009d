import { getLens, listCameras, openCamera, openTrack } from './browser-devices';
import { type CameraHandle, type CameraState, CLOSED_CAMERA, type Lens } from './camera-types';
import { createFileUrl } from './file-urls';
import { recordFrames } from './frame-recorder';

/** Without a requested size, browsers use 640 × 480. */
const PREFERRED_SIZE = { width: { ideal: 1920 }, height: { ideal: 1440 } };
const LONGEST_VIDEO_SIDE = 1280;
const NOTE_SIDE = 640;
const PHOTO_QUALITY = 0.9;
/** The camera needs time to adjust to its flash. */
const FLASH_MS = 400;

export interface BrowserCamera extends CameraHandle {
  /** Switches to this lens, even while a video is being recorded. */
  setLens(lens: Lens): Promise<void>;
  /** Opens or releases the microphone. */
  setMicrophoneOn(isOn: boolean): Promise<void>;
  setPaused(isPaused: boolean): void;
  setTorchOn(isTorchOn: boolean): void;
  close(): void;
}

/** Shows a camera in the video element, and takes photos and videos from there. */
export function openBrowserCamera(
  videoElement: HTMLVideoElement,
  recordsVideoNotes: boolean,
  onChange: (state: CameraState) => void,
): BrowserCamera {
  let state = CLOSED_CAMERA;
  const updateState = (change: Partial<CameraState>) => {
    state = { ...state, ...change };
    onChange(state);
  };
  videoElement.onloadeddata = () => updateState({ isReady: true });

  let cameraTrack: MediaStreamTrack | null = null;
  let microphone: Promise<MediaStreamTrack | null> | null = null;
  /** Counts lens changes: the camera of an earlier one may open late. */
  let lensChanges = 0;
  let isPaused = false;
  let isTorchOn = false;
  let isMirrored = false;

  const applyTorch = async (isOn: boolean) => {
    if (!state.hasFlash) return;
    const torch = { torch: isOn } as MediaTrackConstraintSet;
    // The camera continues without it.
    await cameraTrack?.applyConstraints({ advanced: [torch] }).catch(() => {});
  };

  const setMicrophoneOn = async (isOn: boolean) => {
    void microphone?.then((audioTrack) => audioTrack?.stop());
    microphone = isOn ? openTrack({ audio: true }).catch(() => null) : null;
    if (!microphone) return;
    const audioTrack = await microphone;
    // When a headset is disconnected, there may be another microphone.
    if (audioTrack) audioTrack.onended = () => void setMicrophoneOn(true);
    updateState({ canUseMicrophone: audioTrack !== null });
  };

  /** After a lens change, and even for a moment after `loadeddata`, there is no image to draw. */
  const waitForImage = () =>
    new Promise((resolve) => {
      if (videoElement.requestVideoFrameCallback) videoElement.requestVideoFrameCallback(resolve);
      else videoElement.addEventListener('timeupdate', resolve, { once: true }); // Firefox before version 132
    });

  /** Scales the visible image to fill the canvas. */
  const draw = (context: CanvasRenderingContext2D) => {
    const { width, height } = context.canvas;
    const scale = Math.max(width / videoElement.videoWidth, height / videoElement.videoHeight);
    const drawnSize = { width: videoElement.videoWidth * scale, height: videoElement.videoHeight * scale };
    if (isMirrored) context.setTransform(-1, 0, 0, 1, width, 0);
    else context.resetTransform();
    const [x, y] = [(width - drawnSize.width) / 2, (height - drawnSize.height) / 2];
    context.drawImage(videoElement, x, y, drawnSize.width, drawnSize.height);
  };

  return {
    async setLens(lens) {
      lensChanges += 1;
      const changeNumber = lensChanges;
      const previousDeviceId = cameraTrack?.getSettings().deviceId;
      cameraTrack?.stop(); // many phones open only one camera at a time
      const newTrack = await openCamera(lens, PREFERRED_SIZE, previousDeviceId).catch(() => null);
      if (lensChanges !== changeNumber) return newTrack?.stop();
      cameraTrack = newTrack;
      if (!newTrack) return updateState({ isUnavailable: true });
      newTrack.onended = () => updateState({ isUnavailable: true });
      newTrack.enabled = !isPaused;
      isMirrored = getLens(newTrack) !== 'back';
      videoElement.style.transform = isMirrored ? 'scaleX(-1)' : '';
      videoElement.srcObject = new MediaStream([newTrack]);
      const { torch } = (newTrack.getCapabilities?.() ?? {}) as { torch?: boolean };
      updateState({
        isUnavailable: false,
        hasFlash: torch === true,
        hasOtherLens: (await listCameras()).length > 1,
      });
      await applyTorch(isTorchOn);
    },
    setMicrophoneOn,
    setPaused(paused) {
      isPaused = paused;
      if (cameraTrack) cameraTrack.enabled = !paused;
    },
    setTorchOn(isOn) {
      isTorchOn = isOn;
      void applyTorch(isOn);
    },
    async takePhoto(withFlash) {
      if (withFlash) {
        await applyTorch(true);
        await new Promise((resolve) => setTimeout(resolve, FLASH_MS));
      }
      await waitForImage();
      const context = createContext(videoElement.videoWidth, videoElement.videoHeight);
      draw(context);
      if (withFlash) void applyTorch(isTorchOn);
      const { canvas } = context;
      const photo = await new Promise<Blob | null>((resolve) =>
        canvas.toBlob(resolve, 'image/jpeg', PHOTO_QUALITY),
      );
      if (!photo) throw new Error('Камера не дала снимка');
      return createFileUrl(photo);
    },
    async startVideo(limits) {
      const audioTrack = await microphone;
      if (!audioTrack) return null;
      await waitForImage();
      const { videoWidth, videoHeight } = videoElement;
      const scale = Math.min(1, LONGEST_VIDEO_SIDE / Math.max(videoWidth, videoHeight));
      const context = recordsVideoNotes
        ? createContext(NOTE_SIDE, NOTE_SIDE)
        : createContext(roundToEven(videoWidth * scale), roundToEven(videoHeight * scale));
      return recordFrames({ videoElement, context, draw, audioTrack, limits });
    },
    close() {
      lensChanges += 1;
      cameraTrack?.stop();
      void microphone?.then((audioTrack) => audioTrack?.stop());
    },
  };
}

function createContext(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas.getContext('2d', { alpha: false })!;
}

/** Encoders do not support odd sizes. */
const roundToEven = (length: number) => 2 * Math.round(length / 2);
