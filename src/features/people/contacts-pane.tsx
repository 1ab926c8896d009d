import Feather from '@expo/vector-icons/Feather';
import { memo, type Ref } from 'react';
import { type FlatList, Pressable, StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { formatContactLabel, getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import { formatPresenceCompact } from '@/model/times';
import type { Contact } from '@/model/types/people';
import type { DeviceContactEntry } from '@/store/phone-book/people-to-invite';
import { usePresenceFor } from '@/store/presence-store';
import { Avatar } from '@/ui/avatar';
import { hitArea } from '@/ui/hit-area';
import { swipedListStyle } from '@/ui/horizontal-swipe-props';
import { ListNotice } from '@/ui/list-notice';
import { SEARCHABLE_LIST_PROPS } from '@/ui/list-search-field';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { pressFade, pressFill } from '@/ui/press-fill';
import type { ScrollAwayHeader } from '@/ui/scroll-away-header';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { LoadErrorProps } from '@/ui/use-page-query';
import type { ContactsPaneRow } from './contact-rows';
import { inviteContactToApp } from './invite-to-app';
import { useOpenProfile } from './use-open-profile';

interface ContactsPaneProps {
  ref?: Ref<FlatList<ContactsPaneRow>>;
  rows: ContactsPaneRow[];
  /** Names the spaces that a contact shares with the user; null until they are known. */
  getSpacesLabel(userId: string): string | null;
  /** Null once the contacts of this pane are known. */
  loadError: LoadErrorProps | null;
  topInset: number;
  scrollHandler?: ScrollAwayHeader['scrollHandler'];
  onAskToInvite(contact: DeviceContactEntry): void;
}

export function ContactsPane(props: ContactsPaneProps) {
  const { ref, rows, getSpacesLabel, loadError, topInset, scrollHandler, onAskToInvite } = props;
  const styles = useStyles();
  const openProfile = useOpenProfile();
  return (
    <Animated.FlatList
      ref={ref as never}
      style={swipedListStyle}
      data={rows}
      keyExtractor={({ key }) => key}
      {...SEARCHABLE_LIST_PROPS}
      contentContainerStyle={[styles.list, { paddingTop: topInset }]}
      onScroll={scrollHandler}
      scrollEventThrottle={16}
      ItemSeparatorComponent={Separator}
      ListEmptyComponent={
        loadError ? (
          <LoadingPlaceholder {...loadError} style={styles.waiting} />
        ) : (
          <ListNotice>Ничего не нашли</ListNotice>
        )
      }
      renderItem={({ item }) =>
        item.kind === 'header' ? (
          <Text style={styles.heading} accessibilityRole="header">
            {item.label}
          </Text>
        ) : item.kind === 'device' ? (
          <DeviceContactRow contact={item.contact} onPress={() => onAskToInvite(item.contact)} />
        ) : (
          <ContactRow contact={item.contact} spacesLabel={getSpacesLabel(item.key)} onPress={openProfile} />
        )
      }
    />
  );
}

function Separator() {
  return <View style={useStyles().separator} />;
}

interface ContactRowProps {
  contact: Contact;
  spacesLabel: string | null;
  onPress(userId: string): void;
}

const ContactRow = memo(function ContactRow({ contact, spacesLabel, onPress }: ContactRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const presence = usePresenceFor(contact);
  return (
    <Pressable
      style={pressFill(styles.row, colors.fillSubtle)}
      accessibilityRole="button"
      onPress={() => onPress(contact.id)}
    >
      <Avatar
        size={48}
        name={contact.displayAlias || getDisplayName(contact)}
        color={getAvatarColor(contact.id)}
        uri={resolveAvatarUri(contact, contact.customPhotoUri)}
        online={presence.isOnline}
        botBadge={contact.isBot}
      />
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1}>
          {formatContactLabel(contact, contact.displayAlias)}
        </Text>
        {spacesLabel === null ? (
          <SkeletonBar width="55%" height={12} />
        ) : (
          <Text style={styles.detail} numberOfLines={2}>
            {spacesLabel || ' '}
          </Text>
        )}
      </View>
      <Presence {...presence} />
    </Pressable>
  );
});

function Presence({ isOnline, lastSeenAt, lastSeenApprox, minute }: ReturnType<typeof usePresenceFor>) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (isOnline) return <Text style={[styles.presence, styles.online]}>В сети</Text>;
  if (!lastSeenAt) {
    if (!lastSeenApprox) return null;
    return <Text style={styles.presence}>{lastSeenApprox === 'recently' ? 'недавно' : 'давно'}</Text>;
  }
  const { icon, text } = formatPresenceCompact(lastSeenAt, minute);
  return (
    <View style={styles.seen}>
      {icon ? <Feather name="clock" size={12} color={colors.textSecondary} /> : null}
      <Text style={styles.presence}>{text}</Text>
    </View>
  );
}

function DeviceContactRow({ contact, onPress }: { contact: DeviceContactEntry; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { key, name, photoUri, phone, birthdayText } = contact;
  return (
    <View style={styles.row}>
      <Pressable style={styles.person} accessibilityRole="button" onPress={onPress}>
        <Avatar size={48} name={name} color={getAvatarColor(key)} uri={photoUri} />
        <View style={styles.texts}>
          <Text style={styles.name} numberOfLines={1}>
            {name}
          </Text>
          <Text style={styles.detail} numberOfLines={1}>
            {['Пока не в приложении', birthdayText].filter(Boolean).join(' · ')}
          </Text>
        </View>
      </Pressable>
      <Pressable
        {...hitArea(10)}
        style={pressFade(styles.invite)}
        accessibilityRole="button"
        accessibilityLabel={`Пригласить: ${name}`}
        onPress={() => void inviteContactToApp(phone)}
      >
        <Feather name="user-plus" size={14} color={colors.accent} />
        <Text style={styles.inviteText}>Пригласить</Text>
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  list: { flexGrow: 1, paddingBottom: 16 },
  waiting: { paddingHorizontal: 32, paddingVertical: 48 },
  separator: { height: StyleSheet.hairlineWidth, marginLeft: 76, backgroundColor: colors.divider },
  heading: {
    paddingHorizontal: 16,
    paddingTop: 18,
    paddingBottom: 6,
    color: colors.textSecondary,
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    letterSpacing: 0.5,
    textTransform: 'uppercase',
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 9 },
  person: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, minWidth: 0, gap: 3 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  detail: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
  seen: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  presence: { color: colors.textSecondary, fontSize: 12, lineHeight: 16 },
  online: { color: colors.accent },
  invite: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderColor: colors.accent,
    borderRadius: 16,
  },
  inviteText: { color: colors.accent, fontSize: 13, fontWeight: '600' },
}));
