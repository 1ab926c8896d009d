import { useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { type BrowserCamera, openBrowserCamera } from './browser-camera';
import type { CameraProps } from './camera-types';

/** The live image of a camera. Use `ref` to take photos and videos. */
export function Camera(props: CameraProps) {
  const { ref, style, lens, mode, isCropped = false, isPaused = false, isTorchOn = false } = props;
  const videoElement = useRef<HTMLVideoElement>(null);
  const [camera, setCamera] = useState<BrowserCamera | null>(null);
  const onChange = useEffectEvent(props.onChange);
  const recordsVideoNotes = mode === 'note';
  useEffect(() => {
    const opened = openBrowserCamera(videoElement.current!, recordsVideoNotes, (state) => onChange(state));
    setCamera(opened);
    return opened.close;
  }, [recordsVideoNotes]);
  useEffect(() => void camera?.setLens(lens), [camera, lens]);
  useEffect(() => void camera?.setMicrophoneOn(mode !== 'photo'), [camera, mode]);
  useEffect(() => camera?.setPaused(isPaused), [camera, isPaused]);
  useEffect(() => camera?.setTorchOn(isTorchOn), [camera, isTorchOn]);
  useImperativeHandle(ref, () => camera!, [camera]);
  return (
    <video
      ref={videoElement}
      muted
      autoPlay
      playsInline
      style={{
        ...(StyleSheet.flatten(style) as React.CSSProperties),
        width: '100%',
        height: '100%',
        objectFit: isCropped ? 'cover' : 'contain',
      }}
    />
  );
}
