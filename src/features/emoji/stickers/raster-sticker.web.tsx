import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { isServerStickerUrl } from '@/model/contents/sticker';
import { AnimatedImage } from '@/ui/animated-image';
import type { RasterStickerProps } from './raster-sticker-props';
import { getCachedStill, loadStill, type StillImage } from './still-image-cache';

/**
 * Browsers keep every image they have displayed in memory at its original size: a megabyte per sticker. So
 * still images are drawn on a canvas, at the size they are displayed.
 */
export function RasterSticker({ url, canFetch, onLoad, onError }: RasterStickerProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  /** URL of an animated or undecodable image: the browser displays it, or reports that it fails. */
  const [fallbackUrl, setFallbackUrl] = useState<string | null>(null);
  const notifyLoaded = useEffectEvent(onLoad);
  useEffect(() => {
    const element = canvas.current;
    if (!element) return;
    let isCancelled = false;
    let drawnSize = 0;
    const showFallback = () => {
      if (!isCancelled) setFallbackUrl(url);
    };
    const draw = ({ bitmap }: StillImage) => {
      if (!bitmap) return showFallback();
      if (isCancelled) return;
      element.width = bitmap.width;
      element.height = bitmap.height;
      element.getContext('2d')?.drawImage(bitmap, 0, 0);
      notifyLoaded();
    };
    // The box may grow, and has no size yet on a screen below another one.
    const resizeObserver = new ResizeObserver(() => {
      const size = Math.ceil(Math.max(element.clientWidth, element.clientHeight) * window.devicePixelRatio);
      const cached = getCachedStill(url, size);
      const isAvailable = cached !== undefined || canFetch;
      if (!isAvailable || size <= drawnSize) return;
      drawnSize = size;
      if (cached) draw(cached);
      else loadStill(url, size).then(draw, showFallback);
    });
    resizeObserver.observe(element);
    return () => {
      isCancelled = true;
      resizeObserver.disconnect();
    };
  }, [url, canFetch]);
  // Images from the GIF service are nearly all animated.
  if (isServerStickerUrl(url) && fallbackUrl !== url) {
    return <canvas ref={canvas} width={0} height={0} style={CONTAIN} />;
  }
  return canFetch ? (
    <AnimatedImage source={url} playing style={StyleSheet.absoluteFill} onLoad={onLoad} onError={onError} />
  ) : null;
}

const CONTAIN: CSSProperties = { position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' };
