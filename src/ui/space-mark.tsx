import Feather from '@expo/vector-icons/Feather';
import { View } from 'react-native';
import { getAvatarColor } from '@/model/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { Avatar } from './avatar';
import { makeStyles } from './theme/make-styles';

const SIZE = 16;
const RING = 2;

/** Tells on an avatar which space it belongs to. Who has only one space sees no marks; null is the global one. */
export function SpaceMark({ spaceId }: { spaceId: string | null }) {
  const styles = useStyles();
  const id = spaceId ?? LEGACY_SPACE_ID;
  const several = useSpacesStore((state) => state.spaces.length > 1);
  const space = useSpacesStore((state) => state.spaces.find((candidate) => candidate.id === id));
  const name = useSpacesStore((state) => state.spaceNames[id]);
  if (!several) return null;

  const isGlobal = id === LEGACY_SPACE_ID || space?.isLegacy;
  return (
    <View style={styles.ring}>
      {isGlobal && !space?.avatarRef ? (
        <View style={styles.globe}>
          <Feather name="globe" size={10} color="#FFFFFF" />
        </View>
      ) : (
        <Avatar size={SIZE} name={name || 'Пространство'} color={getAvatarColor(id)} uri={space?.avatarRef} />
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
    borderRadius: SIZE / 2 + RING,
    backgroundColor: colors.surface,
    pointerEvents: 'none',
  },
  globe: {
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
  },
}));
