import type { RecordedVideo, VideoLimits, VideoRecorder } from './camera-types';
import { createFileUrl } from './file-urls';

/** Every phone can play the first format. Browsers that support neither choose a format themselves. */
const FORMATS = ['video/mp4;codecs=avc1.42E01F,mp4a.40.2', 'video/mp4;codecs=avc1.42E01F,opus'];
const FRAMES_PER_SECOND = 30;
const BITS_PER_SECOND = 2_500_000;
/** How often the size is checked. */
const PIECE_MS = 1000;

interface Source {
  picture: HTMLVideoElement;
  /** The canvas that is recorded. */
  context: CanvasRenderingContext2D;
  draw(context: CanvasRenderingContext2D): void;
  sound: MediaStreamTrack;
  limits?: VideoLimits;
}

/** Records from a canvas, because a recording of the camera itself ends when another camera replaces it. */
export function recordFrames({ picture, context, draw, sound, limits }: Source): VideoRecorder {
  let nextFrame = 0;
  const drawFrames = () => {
    draw(context);
    nextFrame = picture.requestVideoFrameCallback(drawFrames);
  };
  drawFrames();

  const frames = context.canvas.captureStream(FRAMES_PER_SECOND).getVideoTracks();
  const recorder = new MediaRecorder(new MediaStream([...frames, sound]), {
    mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)),
    videoBitsPerSecond: BITS_PER_SECOND,
  });
  const end = () => {
    if (recorder.state !== 'inactive') recorder.stop();
  };

  let isCancelled = false;
  let isCutOff = false;
  // Otherwise the recorder would continue without sound.
  sound.addEventListener('ended', () => {
    isCutOff = recorder.state !== 'inactive';
    end();
  });
  let bytes = 0;
  const pieces: Blob[] = [];
  const timer = limits && setTimeout(end, limits.seconds * 1000);
  const video = new Promise<RecordedVideo>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => {
      pieces.push(data);
      bytes += data.size;
      if (limits && bytes >= limits.bytes) end();
    };
    recorder.onerror = (event) => reject((event as ErrorEvent).error);
    recorder.onstop = () => {
      clearTimeout(timer);
      picture.cancelVideoFrameCallback(nextFrame);
      for (const track of frames) track.stop();
      if (isCancelled) return;
      const [mime = ''] = recorder.mimeType.split(';');
      if (bytes === 0) reject(new Error('Запись пуста'));
      else resolve({ uri: createFileUrl(new Blob(pieces, { type: mime })), mime, isCutOff });
    };
  });
  recorder.start(PIECE_MS);

  return {
    video,
    stop: async () => end(),
    async cancel() {
      isCancelled = true;
      end();
    },
  };
}
