import { type ReactNode, useContext, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { QrCamera } from '@/platform/qr-camera';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { ModalWindow } from '@/ui/modal-window';
import { LockedContext } from '@/ui/window-layers';

interface QrCameraPageProps {
  /** Temporarily turns the camera off. */
  isPaused?: boolean;
  /** Called many times a second while a code is in view. */
  onScan(text: string): void;
  onClose(): void;
  /** Rendered over the camera image. */
  children(hasAccess: boolean): ReactNode;
}

/** Full-window camera image with a square to aim with. */
export function QrCameraPage({ isPaused = false, onScan, onClose, children }: QrCameraPageProps) {
  const isLocked = useContext(LockedContext);
  const [hasAccess, setAccess] = useState(false);
  return (
    <ModalWindow label="Сканировать QR-код" opaque animationType="slide" onRequestClose={onClose}>
      <View style={styles.page}>
        {isPaused || isLocked ? null : (
          <QrCamera style={styles.camera} onAccessChange={setAccess} onRead={onScan} />
        )}
        {hasAccess && !isPaused ? <View style={styles.frame} /> : null}
        {children(hasAccess)}
      </View>
    </ModalWindow>
  );
}

interface QrPageButtonProps {
  icon: GlyphName;
  label: string;
  onPress(): void;
}

export const QrPageButton = (props: QrPageButtonProps) => (
  <IconButton size={21} color="#FFFFFF" backgroundSize={44} backgroundColor="rgba(0,0,0,0.45)" {...props} />
);

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: '#000000' },
  camera: StyleSheet.absoluteFill,
  frame: {
    width: 250,
    height: 250,
    borderWidth: 3,
    borderColor: '#FFFFFF',
    borderRadius: 28,
    pointerEvents: 'none',
  },
});
