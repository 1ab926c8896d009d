import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import type { SharedLocation } from '@/model/contents/location';
import type { DeviceFix } from '@/platform/location-types';
import { useCloseOnLeave } from '@/ui/cover';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade, pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { DEFAULT_MAP_CENTER, formatCoordinates } from './map-points';
import { LocationRow, MapScreen } from './map-screen';
import { YandexMapView, YandexMapWidget } from './map-views';
import { useLocationPicker } from './use-location-picker';

interface LocationPickerSheetProps {
  /** Called at most once; the handler has to close the sheet. */
  onSend(location: SharedLocation): void;
  onClose(): void;
}

type Picker = ReturnType<typeof useLocationPicker>;

/** Sends the device's location or a point picked on the map. */
export function LocationPickerSheet({ onSend, onClose }: LocationPickerSheetProps) {
  const picker = useLocationPicker(onSend);
  const { fix, pinLocation, isLocating, isSending, send } = picker;
  useCloseOnLeave(!isSending, onClose); // a notification opens its chat below this window
  return (
    <MapScreen title="Геопозиция" onClose={onClose} map={<PickerMap picker={picker} />}>
      {pinLocation ? (
        <Pressable
          accessibilityRole="button"
          style={pressFade(styles.row)}
          disabled={isSending}
          onPress={() => void send(pinLocation)}
        >
          <LocationRow
            icon="map-marker"
            iconFill="#E53935"
            title="Отправить выбранную геопозицию"
            detail={formatCoordinates(pinLocation)}
          />
        </Pressable>
      ) : null}
      <Pressable
        accessibilityRole="button"
        style={pressFade(styles.row)}
        disabled={!fix || isSending}
        onPress={() => fix && void send(fix.point)}
      >
        <LocationRow
          icon="crosshairs-gps"
          title="Отправить мою геопозицию"
          isDimmed={!fix}
          detail={fix ? accuracyText(fix) : locatingText(isLocating)}
        />
      </Pressable>
    </MapScreen>
  );
}

const accuracyText = ({ accuracy, point }: DeviceFix) =>
  accuracy ? `Точность ${Math.max(1, Math.round(accuracy))} м` : formatCoordinates(point);

const locatingText = (isLocating: boolean) =>
  isLocating ? 'Определяем местоположение…' : 'Местоположение неизвестно';

function PickerMap({ picker }: { picker: Picker }) {
  const themedStyles = useStyles();
  const { colors, scheme } = useTheme();
  const { map, mapState, onMapMessage, fix, isLocating, showCurrentLocation } = picker;
  if (mapState === 'error') {
    if (!fix) return <NoMap isLocating={isLocating} />;
    const coordinates = formatCoordinates(fix.point);
    return <YandexMapWidget key={coordinates} point={fix.point} background={colors.background} />;
  }
  return (
    <>
      <YandexMapView
        ref={map}
        initialCenter={DEFAULT_MAP_CENTER}
        zoom={10}
        dark={scheme === 'dark'}
        background={colors.background}
        onEvent={onMapMessage}
      />
      <View style={styles.middle} pointerEvents="none">
        {mapState === 'loading' ? (
          <ActivityIndicator color={colors.accent} />
        ) : (
          <MaterialCommunityIcons name="map-marker" size={PIN_SIZE} color="#E53935" style={styles.pin} />
        )}
      </View>
      {mapState === 'ready' ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Моё местоположение"
          style={pressFill(themedStyles.locate, colors.surfaceElevated)}
          onPress={showCurrentLocation}
        >
          {isLocating && !fix ? (
            <ActivityIndicator size="small" color={colors.accent} />
          ) : (
            <MaterialCommunityIcons name="crosshairs-gps" size={22} color={colors.accent} />
          )}
        </Pressable>
      ) : null}
    </>
  );
}

function NoMap({ isLocating }: { isLocating: boolean }) {
  const { colors } = useTheme();
  return (
    <View style={styles.middle}>
      {isLocating ? (
        <ActivityIndicator color={colors.accent} />
      ) : (
        <MaterialCommunityIcons name="map-marker-outline" size={40} color={colors.textSecondary} />
      )}
      <Text style={[styles.notice, { color: colors.textSecondary }]}>{locatingText(isLocating)}</Text>
    </View>
  );
}

const PIN_SIZE = 46;

const styles = StyleSheet.create({
  row: { paddingVertical: 8 },
  middle: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  // Puts the pin's tip, 1/12 above the icon's lower edge, on the centre of the map.
  pin: { marginBottom: PIN_SIZE * (1 - 2 / 12) },
  notice: { marginTop: 12, fontSize: 15 },
});

const useStyles = makeStyles((colors) => ({
  locate: {
    position: 'absolute',
    right: 16,
    bottom: 32, // above the map provider's name
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 24,
    backgroundColor: colors.surface,
    boxShadow: '0 2px 8px rgba(0,0,0,0.2)',
  },
}));
