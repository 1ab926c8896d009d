import { Pressable, Text } from 'react-native';
import type { SharedLocation } from '@/model/contents/location';
import { useCloseOnLeave } from '@/ui/cover';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { formatCoordinates } from './map-points';
import { LocationRow, MapScreen } from './map-screen';
import { openInYandexMaps } from './map-urls';
import { YandexMapWidget } from './map-views';

/** Shows a shared location on a large map. */
export function LocationViewer({ location, onClose }: { location: SharedLocation; onClose(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  useCloseOnLeave(true, onClose); // a notification opens its chat below this window
  return (
    <MapScreen
      title="Открыть в Яндекс Картах"
      onPressTitle={() => void openInYandexMaps(location, /* route */ false)}
      onClose={onClose}
      map={<YandexMapWidget point={location} background={colors.background} />}
    >
      <LocationRow
        icon="map-marker"
        iconFill="#E53935"
        title={location.address ?? 'Геопозиция'}
        detail={formatCoordinates(location)}
      />
      <Pressable
        accessibilityRole="button"
        style={({ pressed }) => [styles.route, pressed && { opacity: 0.85 }]}
        onPress={() => void openInYandexMaps(location, /* route */ true)}
      >
        <MaterialCommunityIcons name="directions" size={22} color={colors.onAccent} />
        <Text style={styles.routeText}>Маршрут</Text>
      </Pressable>
    </MapScreen>
  );
}

const useStyles = makeStyles((colors) => ({
  route: {
    height: 50,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    marginTop: 16,
    borderRadius: 25,
    backgroundColor: colors.accent,
  },
  routeText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
}));
