import { router } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { rejectIfAccountChanged } from '@/core/current-account';
import { parseScannedCode } from '@/features/navigation/scanned-code';
import { toReadableUrl } from '@/model/links';
import { setClipboard } from '@/platform/clipboard';
import { openUrl } from '@/platform/links';
import { pickImages } from '@/platform/pickers';
import { readQrCode } from '@/platform/read-qr-code';
import { appAlert } from '@/store/alert-store';
import { useStableCallback } from '@/ui/use-stable-callback';
import { createCodeReader } from './code-reader';
import { QrCameraPage, QrPageButton } from './qr-camera-page';
import { useDeviceSignIn } from './use-device-sign-in';

interface QrLinkScannerModalProps {
  onClose(): void;
  /** Called before a screen of the app opens: what is below the scanner has to close, too. */
  onNavigated?(): void;
}

/** Time for the open windows to close before the next screen opens. */
const CLOSE_DELAY_MS = 50;

function useScanner({ onClose, onNavigated }: QrLinkScannerModalProps) {
  const [isReading, setReading] = useState(false);
  const handleCode = useStableCallback((text: string): void => {
    const code = parseScannedCode(text);
    if (!code) {
      release();
      return;
    }
    signIn.setNotice(null);
    if (code.kind === 'sign-in') {
      appAlert(
        'Подключить устройство?',
        'Будет выполнен вход в ваш аккаунт на устройстве, где показан этот QR-код.',
        [
          { text: 'Отмена', style: 'cancel', onPress: release },
          { text: 'Подключить', onPress: () => void signIn.connect(code.token) },
        ],
      );
    } else if (code.kind === 'app') {
      onNavigated?.();
      onClose();
      const { path } = code;
      if (path) setTimeout(() => router.push(path), CLOSE_DELAY_MS);
    } else if (code.kind === 'link') {
      appAlert('Открыть ссылку?', toReadableUrl(code.text), [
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
  });
  const [reader] = useState(() => createCodeReader(handleCode));
  const signIn = useDeviceSignIn(reader, onClose);
  const release = () => reader.release();

  const readFromGallery = async () => {
    try {
      const [image] = await rejectIfAccountChanged(pickImages(1));
      if (!image) return;
      setReading(true);
      const text = await readQrCode(image.uri);
      if (text) reader.handleSelected(text);
      else signIn.setNotice('На картинке не нашёлся QR-код');
    } catch {
      signIn.setNotice('Не удалось прочитать картинку');
    }
    setReading(false);
  };
  return {
    isBusy: isReading || signIn.isBusy,
    notice: signIn.notice,
    onScan: reader.onScan,
    readFromGallery,
  };
}

/** Reads a code with the camera or from an image and acts on it, after confirmation where that matters. */
export function QrLinkScannerModal(props: QrLinkScannerModalProps) {
  const { top, bottom } = useSafeAreaInsets();
  const { isBusy, notice, onScan, readFromGallery } = useScanner(props);
  return (
    <QrCameraPage onScan={onScan} onClose={props.onClose}>
      {(hasAccess) => (
        <>
          <View style={[styles.header, { top: top + 8 }]}>
            <QrPageButton icon="x" label="Закрыть" onPress={props.onClose} />
            <Text style={styles.title}>Сканировать QR-код</Text>
            <QrPageButton icon="image" label="Из галереи" onPress={() => void readFromGallery()} />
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
        </>
      )}
    </QrCameraPage>
  );
}

const styles = StyleSheet.create({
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
