import { useEffect, useEffectEvent } from 'react';
import type { PictureProps } from './picture-props';

/** Replaces an image with more pixels than the device has memory for, as if it had failed to load. */
export function UnshownPicture({ onError }: Pick<PictureProps, 'onError'>) {
  const tell = useEffectEvent(() => onError?.());
  useEffect(() => tell(), []);
  return null;
}
