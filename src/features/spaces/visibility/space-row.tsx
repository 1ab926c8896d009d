import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import type { Space } from '@/model/types/spaces';
import { Avatar } from '@/ui/avatar';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFade, pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface SpaceRowProps {
  space: Space;
  name: string;
  /** Number of devices on which the space is hidden, including unsaved changes. */
  hiddenCount: number;
  /** Actions after the name, such as leave and delete. */
  children: ReactNode;
  onPress?(): void;
}

/** Row of one space, beside its drag handle. */
export function SpaceRow({ space, name, hiddenCount, children, onPress }: SpaceRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const description = space.isLegacy ? 'Основное пространство' : formatSpaceSize(space);
  return (
    <View style={styles.row}>
      <Pressable
        style={pressFill(styles.space, colors.fillSubtle)}
        accessibilityRole={onPress ? 'button' : undefined}
        disabled={!onPress}
        onPress={onPress}
      >
        <Avatar
          name={name}
          size={42}
          color={space.isLegacy ? colors.accent : colors.notificationIcon}
          uri={space.avatarRef}
        />
        <View style={styles.texts}>
          <Text style={styles.name} numberOfLines={1}>
            {name}
          </Text>
          <Text style={styles.description} numberOfLines={2}>
            {hiddenCount > 0 ? `${description} · скрыто на ${hiddenCount} устр.` : description}
          </Text>
        </View>
      </Pressable>
      {children}
    </View>
  );
}

function formatSpaceSize({ memberCount, groupCount = 0 }: Space): string {
  const members = memberCount === 1 ? 'участник' : 'участников';
  return `${memberCount} ${members} · ${groupCount} ${groupCount === 1 ? 'группа' : 'групп'}`;
}

export function VisibilityButton({ isHidden, onPress }: { isHidden: boolean; onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...hitArea(4)}
      style={pressFade(styles.button)}
      accessibilityRole="button"
      accessibilityLabel="Видимость на устройствах"
      onPress={onPress}
    >
      <MaterialCommunityIcons
        name={isHidden ? 'monitor-off' : 'monitor-cellphone'}
        size={20}
        color={colors.accent}
      />
    </Pressable>
  );
}

interface LeaveOrDeleteButtonProps {
  icon: GlyphName;
  label: string;
  isBusy: boolean;
  onPress(): void;
}

export function LeaveOrDeleteButton({ icon, label, isBusy, onPress }: LeaveOrDeleteButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <IconButton
      busy={isBusy}
      icon={icon}
      size={18}
      color={colors.danger}
      hitSlop={4}
      style={styles.button}
      label={label}
      onPress={onPress}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flex: 1, flexDirection: 'row', alignItems: 'center', minWidth: 0, paddingRight: 8 },
  space: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'stretch',
    gap: 12,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { color: colors.text, fontSize: 16, fontWeight: '600' },
  description: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
  button: { width: 36, height: 44, alignItems: 'center', justifyContent: 'center' },
}));
