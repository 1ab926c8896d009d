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
      onLoad={() => {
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

const COVER: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
};
