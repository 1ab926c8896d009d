import type { RecordedVideo, VideoLimits, VideoRecorder } from './camera-types';
import { createFileUrl } from './file-urls';

/** Every phone can play the first format. Browsers that support neither choose a format themselves. */
const FORMATS = ['video/mp4;codecs=avc1.42E01F,mp4a.40.2', 'video/mp4;codecs=avc1.42E01F,opus'];
const FRAMES_PER_SECOND = 30;
const BITS_PER_SECOND = 2_500_000;
/** How often the size is checked. */
const CHUNK_MS = 1000;

interface Source {
  videoElement: HTMLVideoElement;
  /** The canvas that is recorded. */
  context: CanvasRenderingContext2D;
  draw(context: CanvasRenderingContext2D): void;
  audioTrack: MediaStreamTrack;
  limits?: VideoLimits;
}

/** Records from a canvas, because a recording of the camera itself ends when another camera replaces it. */
export function recordFrames({ videoElement, context, draw, audioTrack, limits }: Source): VideoRecorder {
  let nextFrame = 0;
  const drawFrames = () => {
    draw(context);
    nextFrame = videoElement.requestVideoFrameCallback(drawFrames);
  };
  drawFrames();

  const frames = context.canvas.captureStream(FRAMES_PER_SECOND).getVideoTracks();
  const recorder = new MediaRecorder(new MediaStream([...frames, audioTrack]), {
    mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)),
    videoBitsPerSecond: BITS_PER_SECOND,
  });
  const stop = () => {
    if (recorder.state !== 'inactive') recorder.stop();
  };

  let isCancelled = false;
  let isCutOff = false;
  // Otherwise the recorder would continue without sound.
  audioTrack.addEventListener('ended', () => {
    isCutOff = recorder.state !== 'inactive';
    stop();
  });
  let bytes = 0;
  const chunks: Blob[] = [];
  const timer = limits && setTimeout(stop, limits.seconds * 1000);
  const video = new Promise<RecordedVideo>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => {
      chunks.push(data);
      bytes += data.size;
      if (limits && bytes >= limits.bytes) stop();
    };
    recorder.onerror = (event) => reject((event as ErrorEvent).error);
    recorder.onstop = () => {
      clearTimeout(timer);
      videoElement.cancelVideoFrameCallback(nextFrame);
      for (const track of frames) track.stop();
      if (isCancelled) return;
      const [mime = ''] = recorder.mimeType.split(';');
      if (bytes === 0) reject(new Error('Запись пуста'));
      else resolve({ uri: createFileUrl(new Blob(chunks, { type: mime })), mime, isCutOff });
    };
  });
  recorder.start(CHUNK_MS);

  return {
    video,
    stop: async () => stop(),
    async cancel() {
      isCancelled = true;
      stop();
    },
  };
}
