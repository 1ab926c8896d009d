import { type CSSProperties, useState } from 'react';
import type { PictureProps } from './picture-props';

/** Covers its box. Unlike the picture of the other screens it is there in the first frame. */
export function Picture({ uri, isWhole, blurRadius, fadeMs = 0, atOnce, onLoad, onError }: PictureProps) {
  const [isLoaded, setLoaded] = useState(false);
  /** The address that gave no picture: the browser's mark for it would lie over the preview. */
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  const style: CSSProperties = {
    ...COVER,
    objectFit: isWhole ? 'contain' : 'cover',
    filter: blurRadius ? `blur(${blurRadius}px)` : undefined,
    opacity: uri === brokenUri || (fadeMs > 0 && !isLoaded) ? 0 : 1,
    transition: fadeMs > 0 ? `opacity ${fadeMs}ms` : undefined,
  };
  return (
    <img
      src={uri}
      alt=""
      draggable={false}
      decoding={atOnce ? 'sync' : 'async'}
      style={style}
      onLoad={async ({ currentTarget }) => {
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
