import { File } from 'expo-file-system';
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { createVideoPlayer, type VideoPlayer, type VideoThumbnail } from 'expo-video';
import { VIDEO_FRAME_TIMEOUT_MS, type VideoFrame, type VideoFrameOptions } from './video-frame-types';

/** Returns null if the video has no image there. Rejects if it cannot be read, or not in time. */
export async function takeVideoFrame(uri: string, options: VideoFrameOptions): Promise<VideoFrame | null> {
  // The package uses the URI literally as a path, including "%20" for a space.
  const player = createVideoPlayer(uri.startsWith('file:') ? decodeURI(uri) : uri);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('video frame timed out')), VIDEO_FRAME_TIMEOUT_MS);
  });
  try {
    return await Promise.race([captureFrame(player, options), timeout]);
  } finally {
    clearTimeout(timer);
    player.release();
  }
}

async function captureFrame(player: VideoPlayer, { atSeconds, maxSide, quality }: VideoFrameOptions) {
  const canPlay = await waitForLoad(player);
  const durationSeconds = canPlay ? Math.max(0, player.duration || 0) : 0;
  const hasSound = canPlay ? player.availableAudioTracks.length > 0 : null;
  const [thumbnail] = await player.generateThumbnailsAsync([Math.min(atSeconds, durationSeconds / 2)], {
    maxWidth: maxSide,
    maxHeight: maxSide,
  });
  const jpegB64 = thumbnail && (await encode(thumbnail, quality));
  return jpegB64
    ? { jpegB64, width: thumbnail.width, height: thumbnail.height, durationSeconds, hasSound }
    : null;
}

/** Resolves with false if the video cannot be played. */
function waitForLoad(player: VideoPlayer): Promise<boolean> {
  if (player.status === 'readyToPlay') return Promise.resolve(true);
  return new Promise((resolve) => {
    const subscription = player.addListener('statusChange', ({ status }) => {
      if (status !== 'readyToPlay' && status !== 'error') return;
      subscription.remove();
      resolve(status === 'readyToPlay');
    });
  });
}

async function encode(thumbnail: VideoThumbnail, quality: number): Promise<string | undefined> {
  const image = await ImageManipulator.manipulate(thumbnail).renderAsync();
  const { uri, base64 } = await image.saveAsync({ base64: true, compress: quality, format: SaveFormat.JPEG });
  new File(uri).delete();
  return base64;
}
