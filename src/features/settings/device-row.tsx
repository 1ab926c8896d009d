import { Text, View } from 'react-native';
import type { DeviceSession } from '@/api/auth-service';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { deviceDisplayName, devicePlatformStyle, deviceProductLine, deviceStatusLine } from './device-labels';

interface DeviceRowProps {
  device: DeviceSession;
  isThisDevice?: boolean;
  onRevoke?(): void;
  revoking?: boolean;
}

export function DeviceRow({ device, isThisDevice = false, onRevoke, revoking }: DeviceRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { glyph, color } = devicePlatformStyle(device);
  const product = deviceProductLine(device);
  return (
    <View style={styles.row}>
      <View style={[styles.badge, { backgroundColor: color }]}>
        <MaterialCommunityIcons name={glyph} size={22} color="#FFFFFF" />
      </View>
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {deviceDisplayName(device)}
        </Text>
        {product ? (
          <Text style={styles.line} numberOfLines={1}>
            {product}
          </Text>
        ) : null}
        <Text style={styles.line} numberOfLines={1}>
          {deviceStatusLine(device, isThisDevice)}
        </Text>
      </View>
      {onRevoke ? (
        <IconButton
          busy={revoking}
          icon="x"
          color={colors.danger}
          hitSlop={8}
          label={`Завершить сеанс: ${deviceDisplayName(device)}`}
          onPress={onRevoke}
        />
      ) : null}
    </View>
  );
}

export function SkeletonDeviceRow() {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.row}>
      <View style={[styles.badge, { backgroundColor: colors.border }]} />
      <View style={[styles.texts, { gap: 4 }]}>
        <SkeletonBar width="55%" height={15} />
        <SkeletonBar width="70%" />
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 64,
    paddingHorizontal: 12,
    paddingVertical: 10,
  },
  badge: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 18 },
  texts: { flex: 1, gap: 1 },
  title: { color: colors.text, fontSize: 15, fontWeight: '700' },
  line: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
