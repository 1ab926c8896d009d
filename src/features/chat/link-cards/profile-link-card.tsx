import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import type { ConversationCard } from '@/model/types/chats';
import type { PublicProfile } from '@/model/types/people';
import { useBotInfo } from '@/store/bot-store';
import { findLinkedProfile, getCachedLinkedProfile, type LinkedProfile } from '@/store/linked-profiles';
import { Avatar, type AvatarProps } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useQuery } from '@/ui/use-query';
import { REQUEST_DELAY_MS, useCardFrame } from './card-frame';

interface ProfileLinkCardProps {
  username: string;
  /** In the colours of the user's own messages. */
  own: boolean;
  onPress(profile: PublicProfile): void;
  onWrite(profile: PublicProfile): void;
  /** `username` is in lower case. */
  onOpenChannel(username: string, channel: ConversationCard): void;
  /** Label of the button for a person or bot. */
  writeLabel?: string;
  disabled?: boolean;
}

/** A card for the person, bot or channel behind a link. Renders nothing if there is none. */
export function ProfileLinkCard(props: ProfileLinkCardProps) {
  const { own, onPress, onWrite, onOpenChannel, writeLabel = 'НАПИСАТЬ', disabled } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const frame = [...useCardFrame(own), styles.card];
  const name = props.username.toLowerCase();
  const linkedProfile = useLinkedProfile(name);
  const appLabel = useAppLabel(linkedProfile && 'profile' in linkedProfile ? linkedProfile.profile : null);
  if (linkedProfile === null) return null;
  if (!linkedProfile) {
    return (
      <View style={[frame, styles.loading]}>
        <ActivityIndicator size="small" color={own ? colors.bubbleOwnAccent : colors.accent} />
      </View>
    );
  }

  const isChannel = 'channel' in linkedProfile;
  const open = () =>
    isChannel ? onOpenChannel(name, linkedProfile.channel) : onPress(linkedProfile.profile);
  const pressButton = () => (isChannel ? open() : onWrite(linkedProfile.profile));
  const { avatar, subtitle, isDescription } = isChannel
    ? getChannelTexts(linkedProfile, name)
    : getPersonTexts(linkedProfile.profile, name);
  return (
    <View style={frame} pointerEvents={disabled ? 'none' : 'auto'}>
      <Pressable
        accessibilityRole="link"
        accessibilityLabel={avatar.name}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
        onPress={open}
      >
        <Avatar size={44} {...avatar} />
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.name, own && styles.ownText]}>
            {avatar.name}
          </Text>
          <Text numberOfLines={isDescription ? 2 : 1} style={[styles.subtitle, own && styles.ownMeta]}>
            {subtitle}
          </Text>
        </View>
      </Pressable>
      <View style={[styles.divider, own && styles.ownDivider]} />
      <Pressable
        accessibilityRole="button"
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
        onPress={pressButton}
      >
        <Text style={[styles.label, own && styles.ownText]}>
          {isChannel ? 'ПЕРЕЙТИ' : appLabel || writeLabel}
        </Text>
      </Pressable>
    </View>
  );
}

/** Returns the label of the button that opens the bot's mini app, if it has one. */
function useAppLabel(profile: PublicProfile | null): string | undefined {
  const menuButton = useBotInfo(profile?.id, profile?.isBot ?? false)?.menuButton;
  return menuButton?.type === 'web_app' ? menuButton.text?.trim().toUpperCase() : undefined;
}

interface CardTexts {
  avatar: AvatarProps;
  subtitle: string;
  /** The subtitle is a description, not a username. */
  isDescription?: boolean;
}

function getPersonTexts(profile: PublicProfile, name: string): CardTexts {
  return {
    avatar: {
      name: getDisplayName(profile),
      color: getAvatarColor(profile.id),
      uri: resolveAvatarUri(profile),
    },
    subtitle: `@${profile.username || name}`,
  };
}

function getChannelTexts(
  { channel, title, description }: Extract<LinkedProfile, { channel: unknown }>,
  name: string,
): CardTexts {
  return {
    avatar: {
      name: title,
      color: getAvatarColor(channel.id),
      uri: channel.avatarRef,
      channelBadge: true,
    },
    subtitle: description || `@${channel.channelUsername || name}`,
    isDescription: Boolean(description),
  };
}

/** Returns undefined until the profile has loaded, and null if there is none or the request failed. */
function useLinkedProfile(name: string): LinkedProfile | null | undefined {
  const { status, value } = useQuery(name, () => findLinkedProfile(name), REQUEST_DELAY_MS);
  if (status === 'loading') return getCachedLinkedProfile(name);
  return status === 'success' ? value : null;
}

const useStyles = makeStyles((colors) => ({
  card: { minWidth: 220 },
  loading: { alignItems: 'center', paddingVertical: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingHorizontal: 10, paddingVertical: 8 },
  pressed: { opacity: 0.85 },
  texts: { flex: 1, gap: 2 },
  name: { color: colors.text, fontSize: 15, fontWeight: '700' },
  subtitle: { color: colors.textSecondary, fontSize: 13 },
  divider: { height: 1, backgroundColor: 'rgba(0,0,0,0.1)' },
  button: { alignItems: 'center', paddingHorizontal: 10, paddingVertical: 10 },
  label: { color: colors.accent, fontSize: 13, fontWeight: '700', letterSpacing: 0.3 },
  ownText: { color: colors.bubbleOwnText },
  ownMeta: { color: colors.bubbleOwnMeta },
  ownDivider: { backgroundColor: colors.bubbleOwnTrack },
}));
