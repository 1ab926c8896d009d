import { useRef, useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { authService } from '@/api/auth-service';
import { parseQrLoginPayload } from '@/model/qr-login-payload';
import { QrCamera } from '@/platform/qr-camera';
import { ApiError } from '@/session/api-client';
import { IconButton } from '@/ui/icon-button';
import { ModalWindow } from '@/ui/modal-window';
import { makeStyles } from '@/ui/theme/make-styles';

interface QrScannerModalProps {
  onClose(): void;
  onConnected?(): void;
}

/** Signs in the device whose code the camera sees. Shown as long as its host keeps it. */
export function QrScannerModal({ onClose, onConnected }: QrScannerModalProps) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const [access, setAccess] = useState(false);
  const [sending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The camera reports a code many times a second; only the first report may start a request.
  const heldToken = useRef<string | null>(null);

  const connect = async (token: string) => {
    setSending(true);
    try {
      await authService.qrLoginConfirm(token);
      onConnected?.();
      onClose();
    } catch (failure) {
      heldToken.current = null;
      const stale = failure instanceof ApiError && failure.status === 400;
      setError(
        stale
          ? 'QR-код устарел. Обновите его на экране входа и отсканируйте снова'
          : 'Не удалось подключить устройство — проверьте соединение',
      );
      setSending(false);
    }
  };

  const read = (text: string) => {
    if (heldToken.current) return;
    const token = parseQrLoginPayload(text);
    if (!token) return setError('Это не QR-код для входа в Kestrup');
    heldToken.current = token;
    setError(null);
    void connect(token);
  };

  return (
    <ModalWindow opaque animationType="slide" onRequestClose={onClose}>
      <View style={styles.screen} accessibilityViewIsModal>
        {sending ? null : <QrCamera style={styles.camera} onAccess={setAccess} onRead={read} />}
        {access && !sending ? <View pointerEvents="none" style={styles.frame} /> : null}
        <IconButton
          icon="x"
          size={22}
          color="#FFFFFF"
          disc={40}
          ground="rgba(0,0,0,0.5)"
          label="Закрыть"
          style={[styles.close, { top: top + 12 }]}
          onPress={onClose}
        />
        <View style={[styles.panel, { paddingBottom: bottom + 24 }]}>
          <PanelText access={access} sending={sending} error={error} />
        </View>
      </View>
    </ModalWindow>
  );
}

function PanelText({ access, sending, error }: { access: boolean; sending: boolean; error: string | null }) {
  const styles = useStyles();
  if (sending) {
    return (
      <View style={styles.sending}>
        <ActivityIndicator color="#FFFFFF" />
        <Text style={styles.text}>Подключаем устройство…</Text>
      </View>
    );
  }
  if (!access) {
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
      {error ? <Text style={styles.error}>{error}</Text> : null}
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: '#000000' },
  camera: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
  frame: { width: 240, height: 240, borderRadius: 24, borderWidth: 3, borderColor: '#FFFFFF' },
  close: {
    position: 'absolute',
    left: 16,
  },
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
  sending: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12 },
  title: { color: colors.text, fontSize: 18, fontWeight: '700', textAlign: 'center' },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  error: { color: colors.danger, fontSize: 14, textAlign: 'center' },
}));
