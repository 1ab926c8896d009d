import { router } from 'expo-router';
import { useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { authService } from '@/api/auth-service';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import { pickPictures } from '@/platform/pickers';
import { QrCamera } from '@/platform/qr-camera';
import { readQrPicture } from '@/platform/qr-pictures';
import { ApiError } from '@/session/api-client';
import { appAlert } from '@/store/alert-store';
import { IconButton } from '@/ui/icon-button';
import { ModalWindow } from '@/ui/modal-window';
import { readScannedCode } from './scanned-code';

interface QrLinkScannerModalProps {
  onClose(): void;
  /** Before a screen of the app opens: what lies below the scanner closes, too. */
  onNavigated?(): void;
}

/** A screen opens once the windows over it have gone. */
const LEAVE_MS = 50;

function useScanner({ onClose, onNavigated }: QrLinkScannerModalProps) {
  const [isBusy, setBusy] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  // The camera reports a code many times a second: one of them at a time.
  const isHandling = useRef(false);
  const release = () => {
    isHandling.current = false;
  };

  const signIn = async (token: string) => {
    setBusy(true);
    try {
      await authService.qrLoginConfirm(token);
      onClose();
    } catch (error) {
      setNotice(
        error instanceof ApiError && error.status === 400
          ? 'QR-код устарел. Обновите его на экране входа и отсканируйте снова'
          : 'Не удалось подключить устройство — проверьте соединение',
      );
      release();
    }
    setBusy(false);
  };
  const read = (text: string) => {
    if (isHandling.current) return;
    const code = readScannedCode(text);
    if (!code) return;
    isHandling.current = true;
    setNotice(null);
    if (code.kind === 'sign-in') {
      appAlert(
        'Подключить устройство?',
        'Будет выполнен вход в ваш аккаунт на устройстве, где показан этот QR-код.',
        [
          { text: 'Отмена', style: 'cancel', onPress: release },
          { text: 'Подключить', onPress: () => void signIn(code.token) },
        ],
      );
    } else if (code.kind === 'app') {
      onNavigated?.();
      onClose();
      const { path } = code;
      if (path) setTimeout(() => router.push(path), LEAVE_MS);
    } else if (code.kind === 'link') {
      appAlert('Открыть ссылку?', code.text, [
        { text: 'Отмена', style: 'cancel', onPress: release },
        {
          text: 'Открыть',
          onPress: () => {
            void openUrl(code.text).catch(() => {});
            onClose();
          },
        },
      ]);
    } else {
      appAlert('Текст из QR-кода', code.text, [
        { text: 'Закрыть', style: 'cancel', onPress: release },
        {
          text: 'Копировать',
          onPress: () => {
            void setClipboard(code.text).catch(() => {});
            release();
          },
        },
      ]);
    }
  };
  const readFromGallery = async () => {
    try {
      const [picture] = await pickPictures(1);
      if (!picture) return;
      setBusy(true);
      const text = await readQrPicture(picture.uri);
      release();
      if (text) read(text);
      else setNotice('На картинке не нашёлся QR-код');
    } catch {
      setNotice('Не удалось прочитать картинку');
    }
    setBusy(false);
  };
  return { isBusy, notice, read, readFromGallery };
}

/** Reads a code by camera or from a picture, and does what it says, after asking where that matters. */
export function QrLinkScannerModal(props: QrLinkScannerModalProps) {
  const { top, bottom } = useSafeAreaInsets();
  const [hasAccess, setAccess] = useState(false);
  const { isBusy, notice, read, readFromGallery } = useScanner(props);
  return (
    <ModalWindow opaque animationType="slide" onRequestClose={props.onClose}>
      <View style={styles.screen} accessibilityViewIsModal>
        <QrCamera style={styles.camera} onAccess={setAccess} onRead={read} />
        {hasAccess ? <View style={styles.frame} /> : null}
        <View style={[styles.header, { top: top + 8 }]}>
          <IconButton
            icon="x"
            size={21}
            color="#FFFFFF"
            disc={44}
            ground="rgba(0,0,0,0.45)"
            label="Закрыть"
            onPress={props.onClose}
          />
          <Text style={styles.title}>Сканировать QR-код</Text>
          <IconButton
            icon="image"
            size={21}
            color="#FFFFFF"
            disc={44}
            ground="rgba(0,0,0,0.45)"
            label="Из галереи"
            onPress={() => void readFromGallery()}
          />
        </View>
        <View style={[styles.footer, { bottom: bottom + 32 }]}>
          {isBusy ? <ActivityIndicator color="#FFFFFF" /> : null}
          <Text style={styles.text}>
            {notice ??
              (hasAccess
                ? 'Наведите камеру на QR-код профиля, канала, бота или приглашения'
                : 'Разрешите доступ к камере в настройках устройства, чтобы сканировать QR-коды.')}
          </Text>
        </View>
      </View>
    </ModalWindow>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: '#000000' },
  camera: StyleSheet.absoluteFill,
  frame: {
    width: 250,
    height: 250,
    borderWidth: 3,
    borderColor: '#FFFFFF',
    borderRadius: 28,
    pointerEvents: 'none',
  },
  header: {
    position: 'absolute',
    left: 16,
    right: 16,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  title: { color: '#FFFFFF', fontSize: 17, fontWeight: '600' },
  footer: { position: 'absolute', left: 32, right: 32, alignItems: 'center', gap: 14 },
  text: { color: '#FFFFFF', fontSize: 15, lineHeight: 21, textAlign: 'center' },
});
