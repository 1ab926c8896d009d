import { CameraView, useCameraPermissions } from 'expo-camera';
import { useEffect } from 'react';
import type { QrCameraProps } from './qr-camera-props';

/** The picture of the back camera and the text of every QR code in it. */
export function QrCamera({ style, onAccess, onRead }: QrCameraProps) {
  const [permission, request] = useCameraPermissions();
  const granted = permission?.granted ?? false;
  const status = permission?.status;

  useEffect(() => onAccess(granted), [granted, onAccess]);
  useEffect(() => {
    if (status && !granted) void request();
  }, [status, granted, request]);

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
