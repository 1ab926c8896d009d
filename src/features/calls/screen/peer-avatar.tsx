import { Image } from 'expo-image';
import { StyleSheet, Text, View } from 'react-native';
import { safeImageUri } from '@/model/safe-image-uri';
import { useCallStore } from '@/store/call-store';
import { CALL_RED } from './call-button-colors';
import { getAvatarLetters } from './call-texts';

/** The other person's avatar or initials, filling the parent. Screen readers read the name elsewhere. */
export function PeerAvatar({ fontSize }: { fontSize: number }) {
  const uri = useCallStore((state) => safeImageUri(state.peer?.avatarUri));
  const letters = useCallStore((state) => getAvatarLetters(state.peer));
  if (uri)
    return <Image source={uri} style={StyleSheet.absoluteFill} contentFit="cover" accessible={false} />;
  return (
    <View style={styles.disc} aria-hidden importantForAccessibility="no-hide-descendants">
      <Text style={[styles.initials, { fontSize }]} allowFontScaling={false}>
        {letters}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  disc: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: CALL_RED,
  },
  initials: { color: '#FFFFFF', fontWeight: '600' },
});
