import { useEffect, useEffectEvent } from 'react';
import type { ImageViewProps } from './image-view-props';

/** Replaces an image with more pixels than the device has memory for, as if it had failed to load. */
export function OversizedImage({ onError }: Pick<ImageViewProps, 'onError'>) {
  const reportError = useEffectEvent(() => onError?.());
  useEffect(() => reportError(), []);
  return null;
}
