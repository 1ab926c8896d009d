import { useEffect, useRef } from 'react';
import type { VideoViewProps } from './video-view-props';

/** Always muted, because the sound must not end with the video. */
export function VideoView({ stream, isMirrored, fit }: VideoViewProps) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    video.current!.srcObject = stream;
  }, [stream]);
  return (
    <video
      ref={video}
      muted
      autoPlay
      playsInline
      disablePictureInPicture
      style={{
        position: 'absolute',
        width: '100%',
        height: '100%',
        objectFit: fit,
        transform: isMirrored ? 'scaleX(-1)' : undefined,
      }}
    />
  );
}
