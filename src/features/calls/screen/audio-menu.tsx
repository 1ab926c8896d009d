import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import { useBackPress } from '@/ui/back-press';
import { Backdrop } from '@/ui/backdrop';
import type { GlyphName } from '@/ui/glyphs';
import { pressFill } from '@/ui/press-fill';
import { applyBluetoothDevice, applyRoute, setAudioMenuOpen } from '../call-service';
import { selectedBluetoothDevice } from './call-selectors';
import { AUDIO_ROUTES } from './call-texts';

const FOOTER_CLEARANCE = 150;

/** Menu with a row for each audio output, or for each Bluetooth device if they are known by name. */
export function AudioMenu() {
  const { bottom } = useSafeAreaInsets();
  const routes = useCallStore((state) => state.availableAudioRoutes);
  const route = useCallStore((state) => state.audioRoute);
  const devices = useCallStore((state) => state.bluetoothDevices);
  const device = useCallStore(selectedBluetoothDevice);
  const close = () => setAudioMenuOpen(false);
  useBackPress(true, close);
  const rows = routes.flatMap((id) =>
    id === 'BLUETOOTH' && devices.length > 0
      ? devices.map(({ id: deviceId, name }) => ({
          key: deviceId,
          icon: AUDIO_ROUTES.BLUETOOTH.icon,
          label: name,
          isSelected: deviceId === device?.id,
          apply: () => applyBluetoothDevice(deviceId),
        }))
      : { key: id, ...AUDIO_ROUTES[id], isSelected: id === route, apply: () => applyRoute(id) },
  );
  return (
    <View style={styles.layer}>
      <Backdrop label="Закрыть меню" onPress={close} />
      <View style={[styles.panel, { marginBottom: bottom + FOOTER_CLEARANCE }]}>
        {rows.map(({ key, apply, ...row }) => (
          <Row
            key={key}
            {...row}
            onPress={() => {
              apply();
              close();
            }}
          />
        ))}
      </View>
    </View>
  );
}

interface RowProps {
  icon: GlyphName;
  label: string;
  isSelected: boolean;
  onPress(): void;
}

function Row({ icon, label, isSelected, onPress }: RowProps) {
  return (
    <Pressable
      style={pressFill(styles.row, 'rgba(255,255,255,0.1)')}
      accessibilityRole="radio"
      aria-checked={isSelected}
      onPress={onPress}
    >
      <Feather name={icon} size={20} color="#FFFFFF" />
      <Text style={styles.label} numberOfLines={1}>
        {label}
      </Text>
      {isSelected ? <Feather name="check" size={18} color="#FFFFFF" /> : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'flex-end' },
  panel: {
    minWidth: 240,
    maxWidth: 320,
    paddingVertical: 6,
    overflow: 'hidden',
    borderRadius: 18,
    backgroundColor: '#1B2430',
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 48, paddingHorizontal: 18 },
  label: { flex: 1, color: '#FFFFFF', fontSize: 16 },
});
