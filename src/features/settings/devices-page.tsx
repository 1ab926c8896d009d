import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, RefreshControl, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { LoadError } from '@/ui/loading-placeholder';
import { SUPPORTS_PULL_TO_REFRESH } from '@/ui/pull-to-refresh';
import { PhoneScreenHeader } from '@/ui/screen-header';
import { SettingsSection } from '@/ui/settings-page';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useConfirm } from '@/ui/use-confirm';
import type { LoadErrorProps } from '@/ui/use-page-query';
import { createSettingsRoute } from '@/ui/wide-layout';
import { DeviceRow, SkeletonDeviceRow } from './device-row';
import { QrScannerModal } from './qr-scanner-modal';
import { useDevices } from './use-devices';

export function DevicesPage() {
  const styles = useStyles();
  const devices = useDevices();
  const confirmDialog = useConfirm();
  const [scanning, setScanning] = useState(false);
  const [refreshing, setRefreshing] = useState(false);
  const refresh = async () => {
    setRefreshing(true);
    await devices.reload();
    setRefreshing(false);
  };

  const confirmRevokeOthers = () =>
    confirmDialog.ask({
      title: 'Завершить все другие сеансы?',
      message: 'Все устройства, кроме этого, будут разлогинены.',
      confirmLabel: 'Завершить',
      destructive: true,
      onConfirm: () => void devices.revokeOthers(),
    });

  const closeScanner = () => {
    setScanning(false);
    void devices.reload();
  };

  return (
    <View style={styles.page}>
      <PhoneScreenHeader
        title="Устройства"
        right={
          SUPPORTS_PULL_TO_REFRESH ? null : (
            <IconButton
              icon="refresh-cw"
              size={21}
              hitSlop={10}
              label="Обновить"
              busy={refreshing}
              onPress={() => void refresh()}
            />
          )
        }
      />
      {devices.isLoaded ? (
        <DeviceList
          devices={devices}
          refreshing={refreshing}
          onRefresh={refresh}
          onConnect={() => setScanning(true)}
          onRevokeOthers={confirmRevokeOthers}
        />
      ) : (
        <Skeleton loadError={devices.loadError} />
      )}
      {devices.isLoaded && devices.error ? (
        <ErrorToast text={devices.error} onPress={devices.clearError} />
      ) : null}
      <BottomNavScrim />
      {scanning ? (
        <QrScannerModal onConnected={devices.reloadAfterConnecting} onClose={closeScanner} />
      ) : null}
      {confirmDialog.element}
    </View>
  );
}

export const DevicesScreen = createSettingsRoute('devices', DevicesPage);

interface DeviceListProps {
  devices: ReturnType<typeof useDevices>;
  refreshing: boolean;
  onRefresh(): void;
  onConnect(): void;
  onRevokeOthers(): void;
}

function DeviceList({ devices, refreshing, onRefresh, onConnect, onRevokeOthers }: DeviceListProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  return (
    <ScrollView
      contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
      refreshControl={
        <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tintColor={colors.accent} />
      }
    >
      <Text style={styles.hint}>
        Вы можете войти в Kestrup на компьютере или в браузере с помощью QR-кода.
      </Text>
      <Pressable accessibilityRole="button" style={styles.connect} onPress={onConnect}>
        <MaterialCommunityIcons name="qrcode-scan" size={20} color={colors.onAccent} />
        <Text style={styles.connectText}>Подключить устройство</Text>
      </Pressable>
      {devices.currentDevice ? (
        <SettingsSection accentLabel label="Это устройство">
          <DeviceRow device={devices.currentDevice} isThisDevice />
        </SettingsSection>
      ) : null}
      {devices.others.length > 0 ? (
        <>
          <Pressable
            accessibilityRole="button"
            style={styles.revokeOthers}
            disabled={devices.isRevokingOthers}
            onPress={onRevokeOthers}
          >
            {devices.isRevokingOthers ? (
              <ActivityIndicator size="small" color={colors.danger} />
            ) : (
              <Feather name="log-out" size={20} color={colors.danger} />
            )}
            <Text style={styles.revokeOthersText}>Завершить все другие сеансы</Text>
          </Pressable>
          <SettingsSection accentLabel label="Активные сеансы">
            {devices.others.map((device) => (
              <DeviceRow
                key={device.id}
                device={device}
                onRevoke={() => void devices.revoke(device.id)}
                revoking={devices.revokingId === device.id}
              />
            ))}
          </SettingsSection>
        </>
      ) : (
        <Text style={styles.hint}>Других активных сеансов нет.</Text>
      )}
    </ScrollView>
  );
}

function Skeleton({ loadError }: { loadError: LoadErrorProps }) {
  const styles = useStyles();
  return (
    <View style={styles.column}>
      <LoadError {...loadError} />
      <SettingsSection accentLabel label="Это устройство">
        <SkeletonDeviceRow />
      </SettingsSection>
      <SettingsSection accentLabel label="Активные сеансы">
        <SkeletonDeviceRow />
        <SkeletonDeviceRow />
      </SettingsSection>
    </View>
  );
}

function ErrorToast({ text, onPress }: { text: string; onPress(): void }) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  return (
    <Pressable accessibilityRole="alert" style={[styles.toast, { top: top + 56 }]} onPress={onPress}>
      <Feather name="alert-circle" size={18} color="#FFFFFF" />
      <Text style={styles.toastText}>{text}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.background },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 18, padding: 16 },
  hint: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  connect: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    minHeight: 48,
    borderRadius: 12,
    backgroundColor: colors.accent,
  },
  connectText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
  revokeOthers: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 16,
    borderRadius: 14,
    backgroundColor: colors.surface,
  },
  revokeOthersText: { color: colors.danger, fontSize: 16 },
  toast: {
    position: 'absolute',
    left: 16,
    right: 16,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 14,
    borderRadius: 12,
    backgroundColor: colors.danger,
  },
  toastText: { flex: 1, color: '#FFFFFF', fontSize: 14, lineHeight: 19 },
}));
