import { VIDEO_FRAME_TIMEOUT_MS, type VideoFrame, type VideoFrameOptions } from './video-frame-types';

type CapturableVideo = HTMLVideoElement & { captureStream?(): MediaStream };

/** Returns null if the video has no image there. Rejects if it cannot be played, or not in time. */
export async function takeVideoFrame(uri: string, options: VideoFrameOptions): Promise<VideoFrame | null> {
  const video: CapturableVideo = document.createElement('video');
  video.muted = true;
  video.playsInline = true;
  video.preload = 'auto';
  video.src = uri;
  const signal = AbortSignal.timeout(VIDEO_FRAME_TIMEOUT_MS);
  try {
    await waitForEvent(video, 'loadeddata', signal);
    const durationSeconds = Number.isFinite(video.duration) ? video.duration : 0;
    const time = Math.min(options.atSeconds, durationSeconds / 2);
    if (time > 0) {
      video.currentTime = time;
      await waitForEvent(video, 'seeked', signal);
    }
    const frame = draw(video, options);
    return frame && { ...frame, durationSeconds, hasSound: hasSound(video) };
  } finally {
    video.removeAttribute('src');
    video.load(); // releases the file
  }
}

function waitForEvent(
  video: HTMLVideoElement,
  event: 'loadeddata' | 'seeked',
  signal: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message || 'no video')), {
      once: true,
    });
    signal.addEventListener('abort', () => reject(new Error('video frame timed out')), { once: true });
  });
}

function draw(video: HTMLVideoElement, { maxSide, quality }: VideoFrameOptions) {
  const scale = Math.min(1, maxSide / Math.max(video.videoWidth, video.videoHeight));
  const width = Math.round(video.videoWidth * scale);
  const height = Math.round(video.videoHeight * scale);
  if (!width || !height) return null; // sound only
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  canvas.getContext('2d')?.drawImage(video, 0, 0, width, height);
  const jpegB64 = canvas.toDataURL('image/jpeg', quality).split(',')[1];
  return jpegB64 ? { jpegB64, width, height } : null;
}

/** Only Chromium reports this. */
function hasSound(video: CapturableVideo): boolean | null {
  return video.captureStream ? video.captureStream().getAudioTracks().length > 0 : null;
}
