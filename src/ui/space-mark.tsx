import Feather from '@expo/vector-icons/Feather';
import { View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import { spaceIdOf } from '@/model/spaces';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { Avatar } from './avatar';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

const RING = 2;

/** Shows which space an avatar belongs to; null is the global one. Users with one space see no marks. */
export function SpaceMark({ spaceId }: { spaceId: string | null }) {
  const hasSeveralSpaces = useSpacesStore((state) => state.spaces.length > 1);
  return hasSeveralSpaces ? <SpaceDisc spaceId={spaceIdOf({ spaceId })} size={16} /> : null;
}

/** Like `SpaceMark`, but also shown to users with one space. */
export function SpaceDisc({ spaceId, size }: { spaceId: string; size: number }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const space = useSpacesStore((state) => state.spaces.find(({ id }) => id === spaceId));
  const name = useSpacesStore((state) => state.spaceNames[spaceId]);
  const isGlobal = spaceId === LEGACY_SPACE_ID || space?.isLegacy;
  const radius = size / 2;
  return (
    <View style={[styles.ring, { borderRadius: radius + RING }]}>
      {isGlobal && !space?.avatarRef ? (
        <View style={[styles.globe, { width: size, height: size, borderRadius: radius }]}>
          <Feather name="globe" size={Math.round(size * 0.62)} color={colors.onAccent} />
        </View>
      ) : (
        <Avatar
          size={size}
          name={name || 'Пространство'}
          color={getAvatarColor(spaceId)}
          uri={space?.avatarRef}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  ring: {
    position: 'absolute',
    top: -4,
    right: -4,
    padding: RING,
    backgroundColor: colors.surface,
    pointerEvents: 'none',
  },
  globe: {
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
  },
}));
