import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { type ReactNode, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { safeImageUri } from '@/model/safe-image-uri';
import { onBackOnline } from '@/session/server-events';
import { BotGlyph, type GlyphName } from './glyphs';
import { initialsOf } from './initials';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export const CHAT_LIST_AVATAR_SIZE = 54;

const WHITE = '#FFFFFF';

export interface AvatarProps {
  name: string;
  /** Background of the icon or initials. */
  color?: string;
  size?: number;
  online?: boolean;
  /** Replaces the initials. */
  icon?: GlyphName;
  /** The photo; takes precedence over icon and initials. */
  uri?: string | null;
  groupBadge?: boolean;
  channelBadge?: boolean;
  botBadge?: boolean;
  spaceBadge?: boolean;
  /** Short label of the chat's auto-delete period. */
  timerLabel?: string | null;
}

/** The round avatar of a person, chat, bot or space. */
export function Avatar({
  name,
  color,
  size = 40,
  online,
  icon,
  uri: requestedUri,
  timerLabel,
  ...badges
}: AvatarProps) {
  const { uri, onError } = useLoadableImage(safeImageUri(requestedUri));
  const styles = useStyles();
  const { colors } = useTheme();
  const circle = { width: size, height: size, borderRadius: size / 2 };

  let content: ReactNode;
  if (uri) {
    content = <Image source={uri} style={circle} contentFit="cover" accessible={false} onError={onError} />;
  } else if (icon) content = <Feather name={icon} size={size * 0.5} color={WHITE} />;
  else {
    content = (
      <Text
        style={[styles.initials, { fontSize: size * 0.38, lineHeight: size * 0.5 }]}
        allowFontScaling={false}
      >
        {initialsOf(name)}
      </Text>
    );
  }

  return (
    // The name is displayed as text beside the avatar: a screen reader would read it twice.
    <View style={{ width: size, height: size }} aria-hidden importantForAccessibility="no-hide-descendants">
      <View
        style={[
          styles.circle,
          circle,
          { backgroundColor: uri ? colors.surfaceElevated : (color ?? colors.placeholderIcon) },
        ]}
      >
        {content}
      </View>
      {online && !badges.botBadge ? (
        <View style={[styles.ring, styles.onlineRing]}>
          <View style={styles.online} />
        </View>
      ) : null}
      <KindBadge size={size} {...badges} />
      {timerLabel ? <TimerBadge size={size} label={timerLabel} /> : null}
    </View>
  );
}

/** Returns no image after it failed to load, until the connection is back. */
function useLoadableImage(uri: string | null) {
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  useEffect(() => {
    if (brokenUri) return onBackOnline(() => setBrokenUri(null));
  }, [brokenUri]);
  return { uri: uri === brokenUri ? null : uri, onError: () => setBrokenUri(uri) };
}

type KindBadgeProps = Pick<AvatarProps, 'channelBadge' | 'groupBadge' | 'botBadge' | 'spaceBadge'> & {
  size: number;
};

function KindBadge({ size, channelBadge, groupBadge, botBadge, spaceBadge }: KindBadgeProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (!channelBadge && !groupBadge && !botBadge && !spaceBadge) return null;

  const disc = size / 3;
  const ring = Math.max(2, size * 0.03);
  const glyph = channelBadge ? 'radio' : groupBadge ? 'users' : botBadge ? 'robot' : 'layers';
  const fill = glyph === 'layers' ? colors.notificationIcon : colors.accent;
  return (
    <View style={[styles.ring, { padding: ring, borderRadius: disc / 2 + ring, right: -2, bottom: -2 }]}>
      <View
        style={[styles.badge, { width: disc, height: disc, borderRadius: disc / 2, backgroundColor: fill }]}
      >
        {glyph === 'robot' ? (
          <BotGlyph size={disc * 0.62} color={WHITE} />
        ) : (
          <Feather name={glyph} size={disc * 0.55} color={WHITE} />
        )}
      </View>
    </View>
  );
}

function TimerBadge({ size, label }: { size: number; label: string }) {
  const styles = useStyles();
  const height = size * 0.4;
  const fontSize = Math.max(8, size * 0.2);
  return (
    <View style={[styles.timer, { height, minWidth: height, borderRadius: size * 0.2 }]}>
      <Text numberOfLines={1} allowFontScaling={false} style={[styles.timerText, { fontSize }]}>
        {label}
      </Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  circle: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  initials: { color: WHITE, fontWeight: '600', textAlign: 'center' },
  ring: { position: 'absolute', backgroundColor: colors.background },
  onlineRing: { right: -1, bottom: -1, padding: 2, borderRadius: 8 },
  online: { width: 12, height: 12, borderRadius: 6, backgroundColor: colors.online },
  badge: { alignItems: 'center', justifyContent: 'center' },
  timer: {
    position: 'absolute',
    top: -4,
    right: -4,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 3,
    borderWidth: 1.5,
    borderColor: colors.timerBadgeInk,
    backgroundColor: colors.background,
  },
  timerText: { color: colors.timerBadgeInk, fontWeight: '700' },
}));
