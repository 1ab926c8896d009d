import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { isOwnStickerFile } from '@/model/contents/sticker';
import { AnimatedImage } from '@/ui/animated-image';
import type { RasterStickerProps } from './raster-sticker-props';
import { getCachedStill, loadStill } from './still-image-cache';

/**
 * Browsers keep every image they have displayed in memory at its original size: a megabyte per sticker. So
 * still images are drawn on a canvas, at the size they are displayed.
 */
export function RasterSticker({ address, canFetch, onLoad, onError }: RasterStickerProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  /** URL of an animated or undecodable image: the browser displays it, or reports that it fails. */
  const [leftAlone, setLeftAlone] = useState<string | null>(null);
  const tellLoaded = useEffectEvent(onLoad);
  useEffect(() => {
    const element = canvas.current;
    if (!element) return;
    let isOver = false;
    let drawnSide = 0;
    const draw = ({ picture }: { picture?: ImageBitmap }) => {
      if (isOver) return;
      if (!picture) return setLeftAlone(address);
      element.width = picture.width;
      element.height = picture.height;
      element.getContext('2d')?.drawImage(picture, 0, 0);
      tellLoaded();
    };
    // The box may grow, and has no size yet on a screen below another one.
    const sizes = new ResizeObserver(() => {
      const side = Math.ceil(Math.max(element.clientWidth, element.clientHeight) * window.devicePixelRatio);
      const known = getCachedStill(address, side);
      if (side <= drawnSide || !(known || canFetch)) return;
      drawnSide = side;
      if (known) draw(known);
      else loadStill(address, side).then(draw, () => draw({}));
    });
    sizes.observe(element);
    return () => {
      isOver = true;
      sizes.disconnect();
    };
  }, [address, canFetch]);
  // Images from the GIF service are nearly all animated.
  if (isOwnStickerFile(address) && leftAlone !== address) {
    return <canvas ref={canvas} width={0} height={0} style={CONTAIN} />;
  }
  return canFetch ? (
    <AnimatedImage
      source={address}
      playing
      style={StyleSheet.absoluteFill}
      onLoad={onLoad}
      onError={onError}
    />
  ) : null;
}

const CONTAIN: CSSProperties = { position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' };
