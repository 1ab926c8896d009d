import { type CSSProperties, useState } from 'react';
import { FILE_PIXELS } from '@/model/picture-sides';
import { isStoredAddress } from '@/platform/stored-files.web';
import type { PictureProps } from './picture-props';
import { UnshownPicture } from './unshown-picture';

/** Addresses of received files. The next view that is to show one does not try. */
const boundless = new Set<string>();

/** Covers its box. Unlike the picture of the other screens it is there in the first frame. */
export function Picture(props: PictureProps) {
  const { uri, isWhole, blurRadius, fadeMs = 0, atOnce, onLoad, onError } = props;
  const [boundlessUri, setBoundlessUri] = useState(() => (boundless.has(uri) ? uri : null));
  const [isLoaded, setLoaded] = useState(false);
  /** The address that gave no picture: the browser's mark for it would lie over the preview. */
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  const isReceived = uri.startsWith('blob:') && isStoredAddress(uri);
  const style: CSSProperties = {
    ...COVER,
    objectFit: isWhole ? 'contain' : 'cover',
    filter: blurRadius ? `blur(${blurRadius}px)` : undefined,
    opacity: uri === brokenUri || (fadeMs > 0 && !isLoaded) ? 0 : 1,
    // A file of a few bytes may need all memory to be drawn, and the browser tells its sides once it has read it.
    visibility: isReceived && !atOnce && !isLoaded ? 'hidden' : undefined,
    transition: fadeMs > 0 ? `opacity ${fadeMs}ms` : undefined,
  };
  if (uri === boundlessUri) return <UnshownPicture onError={onError} />;
  return (
    <img
      src={uri}
      alt=""
      draggable={false}
      decoding={atOnce ? 'sync' : 'async'}
      style={style}
      onLoad={async ({ currentTarget }) => {
        if (isReceived && currentTarget.naturalWidth * currentTarget.naturalHeight > FILE_PIXELS) {
          boundless.add(uri);
          setBoundlessUri(uri);
          return;
        }
        if (!(await isDrawable(currentTarget))) return;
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

/** What lies below a picture goes when it has loaded: it must not come a moment after. False once it shows another. */
async function isDrawable(picture: HTMLImageElement): Promise<boolean> {
  const { src } = picture;
  await picture.decode().catch(() => {}); // it has loaded, and the browser draws what it can
  return picture.isConnected && picture.src === src;
}

const COVER: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
};
