import { useEffect, useEffectEvent, useRef } from 'react';
import { StyleSheet } from 'react-native';
import type { QrCameraProps } from './qr-camera-props';

const SCAN_INTERVAL_MS = 200;
/** Wide enough to read codes. Larger images take longer. */
const SCAN_WIDTH = 640;
const DARK_ON_LIGHT = { inversionAttempts: 'dontInvert' } as const;

/** Displays the back camera and reports the text of every QR code in view. */
export function QrCamera({ style, onAccessChange, onRead }: QrCameraProps) {
  const video = useRef<HTMLVideoElement>(null);
  const reportAccess = useEffectEvent(onAccessChange);
  const reportText = useEffectEvent(onRead);

  useEffect(() => {
    let stream: MediaStream | null = null;
    let isClosed = false;
    const canvas = document.createElement('canvas');

    const open = async () => {
      try {
        stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      } catch {
        return reportAccess(false);
      }
      if (isClosed || !video.current) return stop(stream);
      video.current.srcObject = stream;
      await video.current.play().catch(() => {});
      reportAccess(true);
    };
    const scan = async () => {
      // Large, and not needed before the camera is running.
      const { default: jsQR } = await import('jsqr');
      if (isClosed || !video.current) return;
      const frame = captureFrame(video.current, canvas);
      const text = frame && jsQR(frame.data, frame.width, frame.height, DARK_ON_LIGHT)?.data;
      if (text) reportText(text);
    };
    void open();
    // The next attempt follows soon.
    const timer = setInterval(() => void scan().catch(() => {}), SCAN_INTERVAL_MS);
    return () => {
      isClosed = true;
      clearInterval(timer);
      stop(stream);
    };
  }, []);

  return (
    <video
      ref={video}
      muted
      playsInline
      style={{
        ...(StyleSheet.flatten(style) as React.CSSProperties),
        width: '100%',
        height: '100%',
        objectFit: 'cover',
      }}
    />
  );
}

function stop(stream: MediaStream | null) {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

function captureFrame(video: HTMLVideoElement, canvas: HTMLCanvasElement): ImageData | null {
  if (!video.videoWidth) return null;
  canvas.width = Math.min(SCAN_WIDTH, video.videoWidth);
  canvas.height = Math.round((canvas.width * video.videoHeight) / video.videoWidth);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return null;
  context.drawImage(video, 0, 0, canvas.width, canvas.height);
  return context.getImageData(0, 0, canvas.width, canvas.height);
}
