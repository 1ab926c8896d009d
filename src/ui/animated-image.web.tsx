import { type CSSProperties, useEffect, useState } from 'react';
import { View } from 'react-native';
import type { AnimatedImageProps } from './animated-image-props';

/**
 * A browser always plays an animated image, and does not restart a finished one under the same address. So
 * each run gets its own address, and a drawing of the first frame is displayed at rest.
 */
export function AnimatedImage(props: AnimatedImageProps) {
  const { source, playing, run = 0, label = '', style, fadeMs = 0, onLoad, onError } = props;
  const address = useAddress(String(source), playing, run);
  const [isLoaded, setLoaded] = useState(false);
  /** The browser would display its own icon for an image that failed to load. */
  const [broken, setBroken] = useState<string>();
  const fade: CSSProperties =
    fadeMs > 0 ? { opacity: isLoaded ? 1 : 0, transition: `opacity ${fadeMs}ms` } : {};
  return (
    <View style={style}>
      {address && address !== broken ? (
        <img
          src={address}
          alt={label}
          draggable={false}
          style={{ ...CONTAIN, ...fade }}
          onLoad={() => {
            setLoaded(true);
            onLoad?.();
          }}
          onError={() => {
            setBroken(address);
            onError?.();
          }}
        />
      ) : null}
    </View>
  );
}

/** Keeps the last address until the next one is ready: the browser, too, changes the image only then. */
function useAddress(source: string, playing: boolean, run: number): string | undefined {
  const [address, setAddress] = useState(() =>
    playing ? (run ? undefined : source) : getCachedStill(source),
  );
  useEffect(() => {
    if (playing && !run) return setAddress(source);
    let isDropped = false;
    let played: string | undefined;
    const show = async () => {
      if (!playing) return still(source);
      const picture = await fetchPicture(source);
      if (!isDropped) played = URL.createObjectURL(picture);
      return played;
    };
    show()
      .catch(() => source) // an unreadable image may still be displayed, and reports an error otherwise
      .then((next) => {
        if (!isDropped) setAddress(next);
      });
    return () => {
      isDropped = true;
      if (played) URL.revokeObjectURL(played);
    };
  }, [source, playing, run]);
  return address;
}

async function fetchPicture(source: string): Promise<Blob> {
  const response = await fetch(source);
  if (!response.ok) throw new Error(`${source}: ${response.status}`);
  return response.blob();
}

const MOST_STILLS = 200;
/**
 * First frames by source, the last used at the end. While the image exists, others with its address display
 * it immediately.
 */
const stills = new Map<string, HTMLImageElement>();
const drawing = new Map<string, Promise<string>>();

function getCachedStill(source: string): string | undefined {
  const image = stills.get(source);
  if (!image) return undefined;
  stills.delete(source);
  stills.set(source, image);
  return image.src;
}

async function still(source: string): Promise<string> {
  const known = getCachedStill(source);
  if (known) return known;
  const drawn = drawing.get(source) ?? drawStill(source).finally(() => drawing.delete(source));
  drawing.set(source, drawn);
  return drawn;
}

async function drawStill(source: string): Promise<string> {
  const frame = await createImageBitmap(await fetchPicture(source));
  const canvas = document.createElement('canvas');
  canvas.width = frame.width;
  canvas.height = frame.height;
  canvas.getContext('2d')?.drawImage(frame, 0, 0);
  frame.close();
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/webp', 0.9));
  if (!picture) throw new Error(`${source}: the first frame could not be encoded`);

  const image = new Image();
  image.src = URL.createObjectURL(picture);
  await image.decode();
  stills.set(source, image);
  for (const [oldest, { src }] of stills) {
    if (stills.size <= MOST_STILLS) break;
    stills.delete(oldest);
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
