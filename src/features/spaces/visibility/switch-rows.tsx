import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import type { SpaceVisibilityDevice } from '@/api/space-visibility-api';
import {
  deviceDisplayName,
  devicePlatformStyle,
  deviceStatusLine,
  deviceSystemLabel,
} from '@/features/settings/device-labels';
import { pluralWord } from '@/model/plural';
import type { Space } from '@/model/types/spaces';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Toggle } from '@/ui/toggle';

interface SwitchProps {
  /** Whether the space is visible. */
  value: boolean;
  onChange(value: boolean): void;
}

/** Distinguishes devices with the same name. The current device is labelled as such instead. */
export const formatOtherDeviceStatus = (device: SpaceVisibilityDevice): string | null =>
  device.isCurrent ? null : deviceStatusLine(device, /* isThisDevice */ false);

interface DeviceSwitchRowProps extends SwitchProps {
  device: SpaceVisibilityDevice;
  /** The row has unsaved changes. */
  changed: boolean;
}

export function DeviceSwitchRow({ device, changed, ...control }: DeviceSwitchRowProps) {
  const { glyph, color } = devicePlatformStyle(device);
  const description = device.isCurrent ? 'Это устройство' : deviceSystemLabel(device);
  return (
    <VisibilityRow
      {...control}
      icon={<MaterialCommunityIcons name={glyph} size={20} color="#FFFFFF" />}
      color={color}
      title={deviceDisplayName(device)}
      subtitle={changed ? `${description} · изменено` : description}
      detail={formatOtherDeviceStatus(device)}
    />
  );
}

interface SpaceSwitchRowProps extends SwitchProps {
  space: Space;
  label: string;
}

export function SpaceSwitchRow({ space, label, ...control }: SpaceSwitchRowProps) {
  const { colors } = useTheme();
  const { isLegacy, memberCount } = space;
  const members = pluralWord(memberCount, 'участник', 'участника', 'участников');
  return (
    <VisibilityRow
      {...control}
      icon={
        <Feather
          name={isLegacy ? 'globe' : 'layers'}
          size={18}
          color={isLegacy ? colors.onAccent : '#FFFFFF'}
        />
      }
      color={isLegacy ? colors.accent : colors.notificationIcon}
      title={label}
      subtitle={isLegacy ? 'Основное пространство' : `${memberCount} ${members}`}
    />
  );
}

interface VisibilityRowProps extends SwitchProps {
  icon: ReactNode;
  color: string;
  title: string;
  subtitle: string;
  detail?: string | null;
}

function VisibilityRow({ icon, color, title, subtitle, detail, value, onChange }: VisibilityRowProps) {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <View style={[styles.icon, { backgroundColor: color }]}>{icon}</View>
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {title}
        </Text>
        <Text style={styles.subtitle} numberOfLines={1}>
          {subtitle}
        </Text>
        {detail ? <Text style={styles.subtitle}>{detail}</Text> : null}
      </View>
      <Toggle accessibilityLabel={title} value={value} onValueChange={onChange} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 60, paddingVertical: 8 },
  icon: { width: 38, height: 38, alignItems: 'center', justifyContent: 'center', borderRadius: 19 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontSize: 16 },
  subtitle: { color: colors.textSecondary, fontSize: 13 },
}));
