import { useEffect, useEffectEvent } from 'react';
import type { PictureProps } from './picture-props';

/** In place of a picture with more pixels than the device has room for: as if it could not be opened. */
export function UnshownPicture({ onError }: Pick<PictureProps, 'onError'>) {
  const tell = useEffectEvent(() => onError?.());
  useEffect(() => tell(), []);
  return null;
}
