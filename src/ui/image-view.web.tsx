import { type CSSProperties, useState } from 'react';
import { MAX_PHOTO_PIXELS } from '@/model/image-info';
import { isStoredFileUri } from '@/platform/stored-files.web';
import type { ImageViewProps } from './image-view-props';
import { OversizedImage } from './oversized-image';

/** Received files that are too large to draw, so that the next view does not try again. */
const oversizedUris = new Set<string>();

/** An image that covers its box. Unlike the component used elsewhere, it is visible in the first frame. */
export function ImageView(props: ImageViewProps) {
  const { uri, isContained, blurRadius, fadeMs = 0, syncDecoding, onLoad, onError } = props;
  const [oversizedUri, setOversizedUri] = useState(() => (oversizedUris.has(uri) ? uri : null));
  const [isLoaded, setLoaded] = useState(false);
  /** Failed to load, so it stays invisible: the browser's icon for it would cover the preview. */
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  const isReceived = uri.startsWith('blob:') && isStoredFileUri(uri);
  const style: CSSProperties = {
    ...COVER,
    objectFit: isContained ? 'contain' : 'cover',
    filter: blurRadius ? `blur(${blurRadius}px)` : undefined,
    opacity: uri === brokenUri || (fadeMs > 0 && !isLoaded) ? 0 : 1,
    // A file of a few bytes may take all memory when drawn, and the browser knows its dimensions only after
    // reading it.
    visibility: isReceived && !syncDecoding && !isLoaded ? 'hidden' : undefined,
    transition: fadeMs > 0 ? `opacity ${fadeMs}ms` : undefined,
  };
  if (uri === oversizedUri) return <OversizedImage onError={onError} />;
  return (
    <img
      src={uri}
      alt=""
      draggable={false}
      decoding={syncDecoding ? 'sync' : 'async'}
      style={style}
      onLoad={async ({ currentTarget }) => {
        if (isReceived && currentTarget.naturalWidth * currentTarget.naturalHeight > MAX_PHOTO_PIXELS) {
          oversizedUris.add(uri);
          setOversizedUri(uri);
          return;
        }
        if (!(await waitUntilDrawable(currentTarget))) return;
        setLoaded(true);
        onLoad?.();
      }}
      onError={() => {
        setBrokenUri(uri);
        onError?.();
      }}
    />
  );
}

/**
 * Waits until the image can be drawn, as the preview below it disappears once it has loaded. Returns false if
 * the element displays another image by then.
 */
async function waitUntilDrawable(image: HTMLImageElement): Promise<boolean> {
  const { src } = image;
  await image.decode().catch(() => {}); // it has loaded, and the browser draws what it can
  return image.isConnected && image.src === src;
}

const COVER: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
};
