import { useEffect, useRef } from 'react';

/**
 * Plays the other person's audio. Videos in a call are muted, so this stays mounted during the whole call.
 */
export function RemoteAudioSink({ stream }: { stream: MediaStream | null }) {
  const audio = useRef<HTMLAudioElement>(null);
  useEffect(() => {
    audio.current!.srcObject = stream;
  }, [stream]);
  // biome-ignore lint/a11y/useMediaCaption: calls have no captions
  return <audio ref={audio} autoPlay />;
}
