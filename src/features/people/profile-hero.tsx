import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { useEffect, useState } from 'react';
import { LayoutAnimation, Pressable, StyleSheet, Text, View } from 'react-native';
import { safeImageUri } from '@/model/safe-image-uri';
import { Avatar, type AvatarProps } from '@/ui/avatar';
import { useEscapeKey } from '@/ui/back-press';
import { CollapsibleText } from '@/ui/collapsible-text';
import { DETAIL_POPUP_MAX_WIDTH } from '@/ui/detail-popup-frame';
import { initialsOf } from '@/ui/initials';
import { makeStyles } from '@/ui/theme/make-styles';

export interface ProfileHeroProps
  extends Pick<AvatarProps, 'name' | 'color' | 'botBadge' | 'channelBadge' | 'groupBadge'> {
  subtitle?: string;
  description?: string | null;
  avatarUri?: string | null;
  avatarSize?: number;
  nameSize?: number;
  /** How far the expanded avatar extends into the padding of its container. */
  bleedHorizontal?: number;
  bleedTop?: number;
  loadFullAvatar?(avatarUri: string): Promise<string | null>;
}

const animateNextLayout = () =>
  LayoutAnimation.configureNext(
    LayoutAnimation.create(220, LayoutAnimation.Types.easeInEaseOut, LayoutAnimation.Properties.opacity),
  );

/**
 * Head of a page about a person, a group or a space. Tapping the avatar expands it to the width of the page.
 */
export function ProfileHero(props: ProfileHeroProps) {
  const { name, subtitle, description, avatarUri, avatarSize = 80, nameSize = 19 } = props;
  const { color, botBadge, channelBadge, groupBadge } = props;
  const styles = useStyles();
  const [isExpanded, setExpanded] = useState(false);
  const toggle = () => {
    animateNextLayout();
    setExpanded(!isExpanded);
  };
  useEscapeKey(isExpanded, toggle, /* keepsLayout */ false);
  return (
    <View style={styles.hero}>
      {isExpanded ? (
        <ExpandedAvatar {...props} nameSize={nameSize} onPress={toggle} />
      ) : (
        <>
          <Pressable accessibilityRole="button" accessibilityLabel="Открыть фото" onPress={toggle}>
            <Avatar
              name={name}
              color={color}
              botBadge={botBadge}
              channelBadge={channelBadge}
              groupBadge={groupBadge}
              size={avatarSize}
              uri={avatarUri}
            />
          </Pressable>
          <Text style={[styles.name, { fontSize: nameSize, lineHeight: nameSize * 1.3 }]}>{name}</Text>
          {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
        </>
      )}
      {description?.trim() ? <CollapsibleText key={description} text={description.trim()} /> : null}
    </View>
  );
}

type ExpandedAvatarProps = ProfileHeroProps & { nameSize: number; onPress(): void };

function ExpandedAvatar(props: ExpandedAvatarProps) {
  const { name, subtitle, color, nameSize, bleedHorizontal = 0, bleedTop = 0, onPress } = props;
  const styles = useStyles();
  const uri = useFullAvatar(props);
  return (
    <Pressable
      style={[
        styles.expanded,
        { marginHorizontal: -bleedHorizontal, marginTop: -bleedTop },
        uri ? null : { backgroundColor: color },
      ]}
      accessibilityRole="button"
      accessibilityLabel="Свернуть фото"
      onPress={onPress}
    >
      {uri ? (
        <Image source={uri} style={StyleSheet.absoluteFill} contentFit="cover" accessible={false} />
      ) : (
        <Text style={styles.initials} allowFontScaling={false}>
          {initialsOf(name)}
        </Text>
      )}
      <LinearGradient colors={['transparent', 'rgba(0,0,0,0.72)']} style={styles.shade} />
      <View style={styles.expandedTexts}>
        <Text style={[styles.expandedName, { fontSize: nameSize + 5 }]} numberOfLines={2}>
          {name}
        </Text>
        {subtitle ? (
          <Text style={styles.expandedSubtitle} numberOfLines={2}>
            {subtitle}
          </Text>
        ) : null}
      </View>
    </Pressable>
  );
}

/** Returns the small avatar immediately, and the large one once it has loaded. */
function useFullAvatar({ avatarUri, loadFullAvatar }: ProfileHeroProps): string | undefined {
  const [fullAvatar, setFullAvatar] = useState<{ avatarUri: string; fullUri: string | null } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: requested once for each avatar
  useEffect(() => {
    if (!avatarUri || !loadFullAvatar) return;
    let isCurrent = true;
    loadFullAvatar(avatarUri).then(
      (uri) => isCurrent && setFullAvatar({ avatarUri, fullUri: uri }),
      () => {}, // the small avatar stays
    );
    return () => {
      isCurrent = false;
    };
  }, [avatarUri]);
  const fullUri = fullAvatar?.avatarUri === avatarUri ? fullAvatar?.fullUri : null;
  return safeImageUri(fullUri || avatarUri) ?? undefined;
}

const useStyles = makeStyles((colors) => ({
  hero: { alignItems: 'center', gap: 4 },
  name: { marginTop: 8, color: colors.text, fontWeight: '700', textAlign: 'center' },
  subtitle: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  expanded: {
    alignSelf: 'stretch',
    alignItems: 'center',
    justifyContent: 'center',
    aspectRatio: 1,
    maxHeight: DETAIL_POPUP_MAX_WIDTH,
    overflow: 'hidden',
    backgroundColor: colors.surfaceElevated,
  },
  initials: { color: '#FFFFFF', fontSize: 96, fontWeight: '600' },
  shade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: '55%' },
  expandedTexts: { position: 'absolute', left: 16, right: 16, bottom: 14, gap: 2 },
  expandedName: { color: '#FFFFFF', fontWeight: '700' },
  expandedSubtitle: { color: 'rgba(255,255,255,0.78)', fontSize: 14, lineHeight: 19 },
}));
