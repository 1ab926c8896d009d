import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import {
  formatContactLabel,
  getAvatarColor,
  getReadinessText,
  resolveAvatarUri,
  resolveContactName,
} from '@/model/people';
import { formatPresenceText } from '@/model/times';
import type { UserSummary } from '@/model/types/people';
import { usePresenceFor } from '@/store/presence-store';
import { Avatar } from './avatar';
import { pressFill } from './press-fill';
import { SpaceMark } from './space-mark';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface UserListItemProps {
  user: UserSummary;
  onPress?: () => void;
  disabled?: boolean;
  /** At the end of the row: a tick, a button, a role. */
  trailing?: ReactNode;
  /** The user's own name for this contact. */
  contactAlias?: string | null;
  /** Shows the username in brackets after the name. */
  showHandle?: boolean;
  /** The second line shows the presence instead of the email address. */
  showPresence?: boolean;
  avatarSize?: number;
  /** The second line; takes precedence over everything else. */
  subtitle?: string | null;
  /** If given, the avatar is marked with this space; null is the global one. */
  spaceId?: string | null;
}

export function UserListItem(props: UserListItemProps) {
  const { user, onPress, disabled, trailing, contactAlias, showHandle, showPresence, avatarSize, spaceId } =
    props;
  const styles = useStyles();
  const { colors } = useTheme();
  const presence = usePresenceFor(user);
  const name = resolveContactName(user, contactAlias);
  const readiness = user.messagingReady ? undefined : getReadinessText(user.readinessReason ?? '');

  const content = (
    <>
      <View>
        <Avatar
          name={name}
          size={avatarSize}
          color={getAvatarColor(user.id)}
          uri={resolveAvatarUri(user)}
          botBadge={user.isBot}
          online={!showPresence && presence.isOnline}
        />
        {spaceId !== undefined ? <SpaceMark spaceId={spaceId} /> : null}
      </View>
      <View style={styles.texts}>
        <Text style={styles.name} numberOfLines={1}>
          {showHandle ? formatContactLabel(user, contactAlias) : name}
        </Text>
        <SecondLine {...props} presence={presence} />
        {readiness ? (
          <Text style={styles.readiness} numberOfLines={1}>
            {readiness}
          </Text>
        ) : null}
      </View>
      {trailing}
    </>
  );
  const row = [styles.row, disabled && styles.disabled];
  // Not a disabled button: screen readers would announce a button at the end of the row as disabled, too.
  if (!onPress) return <View style={row}>{content}</View>;
  return (
    <Pressable
      style={pressFill(row, disabled ? 'transparent' : colors.fillSubtle)}
      disabled={disabled}
      onPress={onPress}
      accessibilityRole="button"
    >
      {content}
    </Pressable>
  );
}

function SecondLine({
  user,
  subtitle,
  showPresence,
  presence,
}: UserListItemProps & { presence: ReturnType<typeof usePresenceFor> }) {
  const styles = useStyles();
  const isPresenceText = !subtitle && showPresence;
  const text = isPresenceText ? formatPresenceText(presence) : subtitle || user.email;
  if (!text) return null;
  return (
    <Text style={[styles.second, isPresenceText && presence.isOnline && styles.online]} numberOfLines={1}>
      {text}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  disabled: { opacity: 0.5 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  second: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  online: { color: colors.accent },
  readiness: { color: colors.danger, fontSize: 11, lineHeight: 15 },
}));
