import { type CSSProperties, useEffect, useState } from 'react';
import { View } from 'react-native';
import type { AnimatedImageProps } from './animated-image-props';

/**
 * A browser always plays an animated image, and does not restart a finished one that has the same URL. So
 * each run gets its own URL, and a paused image is replaced by a still of its first frame.
 */
export function AnimatedImage(props: AnimatedImageProps) {
  const { source, playing, run = 0, label = '', style, fadeMs = 0, onLoad, onError } = props;
  const url = useImageUrl(String(source), playing, run);
  const [isLoaded, setLoaded] = useState(false);
  /** The browser would display its own icon for an image that failed to load. */
  const [brokenUrl, setBrokenUrl] = useState<string>();
  const fade: CSSProperties =
    fadeMs > 0 ? { opacity: isLoaded ? 1 : 0, transition: `opacity ${fadeMs}ms` } : {};
  return (
    <View style={style}>
      {url && url !== brokenUrl ? (
        <img
          src={url}
          alt={label}
          draggable={false}
          style={{ ...CONTAIN, ...fade }}
          onLoad={() => {
            setLoaded(true);
            onLoad?.();
          }}
          onError={() => {
            setBrokenUrl(url);
            onError?.();
          }}
        />
      ) : null}
    </View>
  );
}

/** Returns the previous URL until the next one is ready, so that the image does not disappear in between. */
function useImageUrl(source: string, playing: boolean, run: number): string | undefined {
  // The first run, which is 0, plays the source itself. Later ones need their own URL.
  const [url, setUrl] = useState(() => {
    if (!playing) return getCachedFirstFrame(source);
    return run === 0 ? source : undefined;
  });
  useEffect(() => {
    if (playing && run === 0) return setUrl(source);
    let isCancelled = false;
    let objectUrl: string | undefined;
    const loadUrl = async () => {
      if (!playing) return getFirstFrame(source);
      const blob = await fetchImage(source);
      if (!isCancelled) objectUrl = URL.createObjectURL(blob);
      return objectUrl;
    };
    loadUrl()
      .catch(() => source) // the browser may still display it, or `onError` is called
      .then((next) => {
        if (!isCancelled) setUrl(next);
      });
    return () => {
      isCancelled = true;
      if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
  }, [source, playing, run]);
  return url;
}

async function fetchImage(source: string): Promise<Blob> {
  const response = await fetch(source);
  if (!response.ok) throw new Error(`${source}: ${response.status}`);
  return response.blob();
}

const MAX_FIRST_FRAMES = 200;
/**
 * First frames by source, the most recently used one last. As long as these elements exist, others with the
 * same URL appear immediately.
 */
const firstFrames = new Map<string, HTMLImageElement>();
const pendingFrames = new Map<string, Promise<string>>();

function getCachedFirstFrame(source: string): string | undefined {
  const image = firstFrames.get(source);
  if (!image) return undefined;
  firstFrames.delete(source);
  firstFrames.set(source, image);
  return image.src;
}

async function getFirstFrame(source: string): Promise<string> {
  const cached = getCachedFirstFrame(source);
  if (cached) return cached;
  const firstFrame =
    pendingFrames.get(source) ?? renderFirstFrame(source).finally(() => pendingFrames.delete(source));
  pendingFrames.set(source, firstFrame);
  return firstFrame;
}

async function renderFirstFrame(source: string): Promise<string> {
  const frame = await createImageBitmap(await fetchImage(source));
  const canvas = document.createElement('canvas');
  canvas.width = frame.width;
  canvas.height = frame.height;
  canvas.getContext('2d')?.drawImage(frame, 0, 0);
  frame.close();
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/webp', 0.9));
  if (!blob) throw new Error(`${source}: the first frame could not be encoded`);

  const image = new Image();
  image.src = URL.createObjectURL(blob);
  await image.decode();
  firstFrames.set(source, image);
  for (const [oldest, { src }] of firstFrames) {
    if (firstFrames.size <= MAX_FIRST_FRAMES) break;
    firstFrames.delete(oldest);
    URL.revokeObjectURL(src);
  }
  return image.src;
}

const CONTAIN: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'contain',
};
