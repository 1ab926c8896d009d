import { CameraView, useCameraPermissions } from 'expo-camera';
import { useEffect, useEffectEvent } from 'react';
import type { QrCameraProps } from './qr-camera-props';

/** The picture of the back camera and the text of every QR code in it. */
export function QrCamera({ style, onAccess, onRead }: QrCameraProps) {
  const [permission, request] = useCameraPermissions();
  const granted = permission?.granted ?? false;
  const isKnown = permission !== null;

  useEffect(() => onAccess(granted), [granted, onAccess]);
  const ask = useEffectEvent(() => {
    if (!granted) void request();
  });
  useEffect(() => {
    if (isKnown) ask(); // once: after a second refusal the system asks no more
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
