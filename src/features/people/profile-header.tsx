import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Avatar } from '@/ui/avatar';
import { BackButton, useGoBack } from '@/ui/back-button';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { CHAT_CHROME_HEADER_HEIGHT, useDetailPopupLayout } from '@/ui/wide-layout';

interface ProfileHeaderProps {
  /** Shown once the head of the page has scrolled out of view. */
  person?: { name: string; status: string; color: string; uri: string | null; isBot?: boolean } | null;
  onOpenMenu?(): void;
}

/** Header of a page that starts with a large avatar. */
export function ProfileHeader({ person, onOpenMenu }: ProfileHeaderProps) {
  const styles = useStyles();
  const goBack = useGoBack();
  const insetTop = useSafeAreaInsets().top;
  const top = useDetailPopupLayout() ? 0 : insetTop;
  return (
    <View style={[styles.header, { height: top + CHAT_CHROME_HEADER_HEIGHT, paddingTop: top }]}>
      <BackButton hitSlop={12} onPress={goBack} />
      <View style={styles.person}>
        {person ? (
          <>
            <Avatar
              size={36}
              name={person.name}
              color={person.color}
              uri={person.uri}
              botBadge={person.isBot}
            />
            <View style={styles.texts}>
              <Text style={styles.name} numberOfLines={1}>
                {person.name}
              </Text>
              <Text style={styles.status} numberOfLines={1}>
                {person.status}
              </Text>
            </View>
          </>
        ) : null}
      </View>
      {onOpenMenu ? (
        <IconButton icon="more-vertical" size={22} hitSlop={12} label="Меню" onPress={onOpenMenu} />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  person: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 10 },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  status: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
}));
