import { CameraView, useCameraPermissions } from 'expo-camera';
import { useEffect, useEffectEvent } from 'react';
import type { QrCameraProps } from './qr-camera-props';

/** Displays the back camera and reports the text of every QR code in view. */
export function QrCamera({ style, onAccessChange, onRead }: QrCameraProps) {
  const [permission, request] = useCameraPermissions();
  const granted = permission?.granted ?? false;
  const isKnown = permission !== null;

  useEffect(() => onAccessChange(granted), [granted, onAccessChange]);
  const requestAccess = useEffectEvent(() => {
    if (!granted) void request();
  });
  useEffect(() => {
    if (isKnown) requestAccess(); // only once: after a second refusal, the system no longer asks
  }, [isKnown]);

  if (!granted) return null;
  return (
    <CameraView
      style={style}
      facing="back"
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onRead(data)}
    />
  );
}
