import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { SharedLocation } from '@/model/contents/location';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { ImageView } from '@/ui/image-view';
import { lazyComponent } from '@/ui/lazy-component';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { locationMapSize } from './location-size';
import { formatCoordinates } from './map-points';
import { staticMapUrl } from './map-urls';

const LocationViewer = lazyComponent(() => import('./location-viewer').then((file) => file.LocationViewer));

interface LocationMessageViewProps {
  location: SharedLocation;
  /** Uses the colours of the user's own messages. */
  own: boolean;
  maxWidth?: number;
  /** Lets taps through to the surrounding element. */
  disabled: boolean;
  onLongPress?(): void;
}

/** Location message: a small map with the address below it. Opens a large map. */
export function LocationMessageView(props: LocationMessageViewProps) {
  const { location, own, maxWidth, disabled, onLongPress } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [isOpen, setOpen] = useState(false);
  const size = locationMapSize(maxWidth);
  const color = own ? colors.bubbleOwnText : colors.bubbleOtherText;
  const metaColor = own ? colors.bubbleOwnMeta : colors.bubbleOtherMeta;
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={`Открыть на карте: ${location.address ?? 'Геопозиция'}`}
        style={{ width: size.width }}
        pointerEvents={disabled ? 'none' : 'auto'}
        onPress={() => setOpen(true)}
        onLongPress={onLongPress}
      >
        <View style={[styles.map, size]}>
          <MapThumbnail uri={staticMapUrl(location, size.width, size.height)} color={metaColor} />
        </View>
        <Text style={[styles.title, { color }]} numberOfLines={2}>
          {location.address ?? 'Геопозиция'}
        </Text>
        {location.address ? null : (
          <Text style={[styles.coordinates, { color: metaColor }]} numberOfLines={1}>
            {formatCoordinates(location)}
          </Text>
        )}
      </Pressable>
      {isOpen ? <LocationViewer location={location} onClose={() => setOpen(false)} /> : null}
    </>
  );
}

function MapThumbnail({ uri, color }: { uri: string; color: string }) {
  const [hasFailed, setFailed] = useState(false);
  if (!hasFailed) return <ImageView uri={uri} fadeMs={150} onError={() => setFailed(true)} />;
  return (
    <>
      <MaterialCommunityIcons name="map-outline" size={28} color={color} />
      <View style={[StyleSheet.absoluteFill, { alignItems: 'center', justifyContent: 'center' }]}>
        <MaterialCommunityIcons name="map-marker" size={36} color="#E53935" />
      </View>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  map: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  title: { marginTop: 6, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  coordinates: { fontSize: 12, lineHeight: 16 },
}));
