import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { getUserAvatarFull } from '@/api/users-api';
import { AudioChatsStrip } from '@/features/media/playback/audio-strips';
import { NotificationSettingsMenu } from '@/features/notifications/notification-settings-menu';
import { SharedMediaScroll } from '@/features/shared-media/shared-media-scroll';
import { getAvatarColor, resolveAvatarUri, resolveContactName } from '@/model/people';
import { formatPresenceText } from '@/model/times';
import type { PublicProfile } from '@/model/types/people';
import { useAuthStore } from '@/store/auth-store';
import { useBotInfo } from '@/store/bot-store';
import { useContactsStore } from '@/store/contacts-store';
import { usePresenceFor } from '@/store/presence-store';
import { BottomNavScrim } from '@/ui/bottom-sheet';
import { Button } from '@/ui/button';
import { DetailPopupFrame } from '@/ui/detail-popup-frame';
import { ErrorLine } from '@/ui/error-line';
import { goToTab } from '@/ui/go-to-tab';
import { LoadingPlaceholder } from '@/ui/loading-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { BotCard } from './bot-card';
import { ProfileActionRow } from './profile-action-row';
import { ProfileHeader } from './profile-header';
import { ProfileHero } from './profile-hero';
import { ProfileInfo } from './profile-info';
import { ProfileMenu } from './profile-menu';
import { ProfilePhoneMenu } from './profile-phone-menu';
import { useProfile } from './use-profile';
import { useProfileActions } from './use-profile-actions';

/** The page header shows the person once at most this height of the hero is visible. */
const MIN_VISIBLE_HERO_HEIGHT = 40;

/** Profile page of another user. The user's own page is the profile tab. */
export function UserProfileScreen() {
  const styles = useStyles();
  const { userId } = useLocalSearchParams<{ userId: string }>();
  const isOwn = useAuthStore((state) => state.user?.id === userId);
  useEffect(() => {
    if (isOwn) goToTab('profile');
  }, [isOwn]);
  return (
    <DetailPopupFrame label="Профиль">
      <View style={styles.screen}>
        {isOwn ? <LoadingPlaceholder style={styles.waiting} /> : <Profile key={userId} userId={userId} />}
      </View>
    </DetailPopupFrame>
  );
}

function Profile({ userId }: { userId: string }) {
  const styles = useStyles();
  const { person, loadError } = useProfile(userId);
  if (person) return <LoadedProfile person={person} />;
  return (
    <>
      <ProfileHeader />
      <LoadingPlaceholder {...loadError} style={styles.waiting} />
    </>
  );
}

/** Uses the name and photo from the user's contacts. */
function useDisplayedPerson(person: PublicProfile) {
  const contact = useContactsStore((state) => state.contactsById[person.id]);
  const presence = usePresenceFor(person);
  return {
    contact,
    name: resolveContactName(person, contact?.displayAlias),
    color: getAvatarColor(person.id),
    uri: resolveAvatarUri(person, contact?.customPhotoUri),
    status: person.isBot ? 'бот' : formatPresenceText(presence, /* capitalise */ true),
  };
}

function LoadedProfile({ person }: { person: PublicProfile }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const displayed = useDisplayedPerson(person);
  const actions = useProfileActions(person, displayed);
  const bot = useBotInfo(person.id, person.isBot === true);
  const [menu, setMenu] = useState<'header' | 'notifications' | null>(null);
  const [phone, setPhone] = useState<string | null>(null);
  const [heroBottom, setHeroBottom] = useState(Number.POSITIVE_INFINITY);
  const [isHeroScrolledAway, setHeroScrolledAway] = useState(false);
  const { chat } = actions;
  const areContactsLoaded = useContactsStore((state) => state.isLoaded);
  const canAddContact = areContactsLoaded && !displayed.contact && !person.isBot;
  const close = () => setMenu(null);
  return (
    <>
      <ProfileHeader
        person={isHeroScrolledAway ? { ...displayed, isBot: person.isBot } : null}
        onOpenMenu={() => setMenu('header')}
      />
      <AudioChatsStrip />
      <SharedMediaScroll
        context={
          chat
            ? {
                conversationId: chat.conversationId,
                conversationType: 'direct',
                groupStateVersion: chat.groupStateVersion,
                peerUserId: person.id,
              }
            : null
        }
        songOwner={{ source: `profile:${person.id}`, title: displayed.name }}
        senderName={(senderId) => (senderId === person.id ? displayed.name : senderId && 'Вы')}
        contentStyle={[styles.column, { paddingBottom: bottom + 24 }]}
        onScroll={({ nativeEvent }) =>
          setHeroScrolledAway(nativeEvent.contentOffset.y > heroBottom - MIN_VISIBLE_HERO_HEIGHT)
        }
        header={
          <View style={styles.content}>
            <View onLayout={({ nativeEvent: { layout } }) => setHeroBottom(layout.y + layout.height)}>
              <ProfileHero
                name={displayed.name}
                color={displayed.color}
                avatarUri={displayed.uri}
                avatarSize={112}
                nameSize={20}
                botBadge={person.isBot}
                subtitle={displayed.status}
                description={person.bio}
                bleedHorizontal={16}
                bleedTop={16}
                loadFullAvatar={
                  // A photo that the user chose for the contact has no other size.
                  displayed.contact?.customPhotoUri
                    ? undefined
                    : (avatar) => getUserAvatarFull(person.id, avatar)
                }
              />
            </View>
            <ProfileActionRow
              person={person}
              hasApp={Boolean(bot?.mainApp)}
              actions={actions}
              onOpenNotifications={() => setMenu('notifications')}
            />
            <ProfileInfo person={person} note={displayed.contact?.displayNote} onCall={setPhone} />
            {person.isBot ? <BotCard botId={person.id} privacyPolicyUrl={bot?.privacyPolicyUrl} /> : null}
            {canAddContact ? (
              <Button
                icon="user-plus"
                label="Добавить в контакты"
                variant="quiet"
                disabled={actions.isBusy}
                onPress={actions.addContact}
              />
            ) : null}
            <ErrorLine text={actions.error} style={styles.error} />
          </View>
        }
      />
      {menu === 'header' ? (
        <ProfileMenu
          person={person}
          name={displayed.name}
          onAddContact={canAddContact ? actions.addContact : undefined}
          onClose={close}
        />
      ) : null}
      {menu === 'notifications' && chat ? (
        <NotificationSettingsMenu
          muted={chat.muted}
          mutedUntil={chat.mutedUntil}
          schedule={chat}
          onClose={close}
          onChangeMute={actions.changeMute}
          onChangeSchedule={actions.changeSchedule}
        />
      ) : null}
      {phone ? (
        <ProfilePhoneMenu phone={phone} onPhoneCall={actions.callByPhone} onClose={() => setPhone(null)} />
      ) : null}
      <BottomNavScrim />
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: { flex: 1, backgroundColor: colors.background },
  waiting: { marginTop: 60 },
  column: { width: '100%', maxWidth: 640, alignSelf: 'center' },
  content: { gap: 14, padding: 16 },
  error: { textAlign: 'center' },
}));
