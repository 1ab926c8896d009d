import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { createCodeReader } from '@/features/people/qr/code-reader';
import { QrCameraPage, QrPageButton } from '@/features/people/qr/qr-camera-page';
import { useDeviceSignIn } from '@/features/people/qr/use-device-sign-in';
import { parseQrLoginPayload } from '@/model/qr-login-payload';
import { ErrorLine } from '@/ui/error-line';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useStableCallback } from '@/ui/use-stable-callback';

interface QrScannerModalProps {
  onClose(): void;
  onConnected?(): void;
}

/** Signs in the device whose code the camera reads. Visible as long as it is mounted. */
export function QrScannerModal({ onClose, onConnected }: QrScannerModalProps) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const handleCode = useStableCallback((text: string): void => {
    const token = parseQrLoginPayload(text);
    if (token) return void signIn.connect(token);
    signIn.setNotice('Это не QR-код для входа в Kestrup');
    reader.release();
  });
  const [reader] = useState(() => createCodeReader(handleCode));
  const signIn = useDeviceSignIn(reader, () => {
    onConnected?.();
    onClose();
  });
  return (
    <QrCameraPage isPaused={signIn.isBusy} onScan={reader.onScan} onClose={onClose}>
      {(hasAccess) => (
        <>
          <View style={[styles.close, { top: top + 12 }]}>
            <QrPageButton icon="x" label="Закрыть" onPress={onClose} />
          </View>
          <View style={[styles.panel, { paddingBottom: bottom + 24 }]}>
            <PanelText hasCameraAccess={hasAccess} isConnecting={signIn.isBusy} notice={signIn.notice} />
          </View>
        </>
      )}
    </QrCameraPage>
  );
}

interface PanelTextProps {
  hasCameraAccess: boolean;
  isConnecting: boolean;
  notice: string | null;
}

function PanelText({ hasCameraAccess, isConnecting, notice }: PanelTextProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (isConnecting) {
    return (
      <View style={styles.connecting}>
        <ActivityIndicator color={colors.accent} />
        <Text style={styles.text}>Подключаем устройство…</Text>
      </View>
    );
  }
  if (!hasCameraAccess) {
    return (
      <>
        <Text style={styles.title}>Нужен доступ к камере</Text>
        <Text style={styles.text}>Разрешите камеру в настройках устройства, чтобы отсканировать QR-код.</Text>
      </>
    );
  }
  return (
    <>
      <Text style={styles.title}>Подключить устройство</Text>
      <Text style={styles.text}>
        Наведите камеру на QR-код на экране входа Kestrup в браузере или на компьютере.
      </Text>
      <ErrorLine text={notice} style={styles.error} />
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  close: { position: 'absolute', left: 16 },
  panel: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    gap: 8,
    padding: 24,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.surface,
  },
  connecting: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700', textAlign: 'center' },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  error: { textAlign: 'center' },
}));
