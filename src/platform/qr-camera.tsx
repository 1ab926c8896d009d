import { CameraView, useCameraPermissions } from 'expo-camera';
import { useEffect, useEffectEvent } from 'react';
import type { QrCameraProps } from './qr-camera-props';

/** Displays the back camera and reports the text of every QR code in view. */
export function QrCamera({ style, onAccessChange, onRead }: QrCameraProps) {
  const [permission, request] = useCameraPermissions();
  const isGranted = permission?.granted ?? false;
  const isKnown = permission !== null;

  useEffect(() => onAccessChange(isGranted), [isGranted, onAccessChange]);
  const requestAccess = useEffectEvent(() => {
    if (!isGranted) void request();
  });
  useEffect(() => {
    if (isKnown) requestAccess(); // only once: after a second refusal, the system no longer asks
  }, [isKnown]);

  if (!isGranted) return null;
  return (
    <CameraView
      style={style}
      facing="back"
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onRead(data)}
    />
  );
}
