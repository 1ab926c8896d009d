import { useEffect, useRef } from 'react';

/** Plays the other person. Pictures of a call are mute, so this has to stay mounted for as long as the call lasts. */
export function RemoteAudioSink({ stream }: { stream: MediaStream | null }) {
  const audio = useRef<HTMLAudioElement>(null);
  useEffect(() => {
    audio.current!.srcObject = stream;
  }, [stream]);
  // biome-ignore lint/a11y/useMediaCaption: nobody writes down a call
  return <audio ref={audio} autoPlay />;
}
