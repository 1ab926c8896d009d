import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { Avatar, CHAT_LIST_AVATAR_SIZE } from '@/ui/avatar';
import { CountBadge } from '@/ui/count-badge';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface FolderRowProps {
  icon: ReactNode;
  label: string;
  detail?: string;
  unread: number;
  /** Displayed when nothing is unread. */
  totalCount?: number;
  onPress(): void;
}

function FolderRow({ icon, label, detail, unread, totalCount, onPress }: FolderRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable style={pressFill(styles.row, colors.fillSubtle)} onPress={onPress} accessibilityRole="button">
      {icon}
      <View style={styles.texts}>
        <Text style={styles.label} numberOfLines={1}>
          {label}
        </Text>
        {detail ? (
          <Text style={styles.detail} numberOfLines={2}>
            {detail}
          </Text>
        ) : null}
      </View>
      {unread > 0 ? (
        <CountBadge count={unread} quiet />
      ) : totalCount === undefined ? null : (
        <Text style={styles.detail}>{totalCount}</Text>
      )}
    </Pressable>
  );
}

interface SecretFolderRowProps {
  count: number;
  unread: number;
  onPress(): void;
}

export function SecretFolderRow({ count, unread, onPress }: SecretFolderRowProps) {
  const styles = useStyles();
  const icon = (
    <View style={styles.secretIcon}>
      <MaterialCommunityIcons name="incognito" size={28} color="#FFFFFF" />
    </View>
  );
  return <FolderRow icon={icon} label="Скрытые чаты" unread={unread} totalCount={count} onPress={onPress} />;
}

interface ArchiveRowProps {
  names: string;
  unread: number;
  onPress(): void;
}

export function ArchiveRow({ names, unread, onPress }: ArchiveRowProps) {
  const { colors } = useTheme();
  const icon = (
    <Avatar name="Архив" icon="archive" size={CHAT_LIST_AVATAR_SIZE} color={colors.textSecondary} />
  );
  return (
    <FolderRow icon={icon} label="Архивированные чаты" detail={names} unread={unread} onPress={onPress} />
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 9,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  texts: { flex: 1, minWidth: 0 },
  label: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  detail: { color: colors.textSecondary, fontSize: 14, lineHeight: 19 },
  secretIcon: {
    width: CHAT_LIST_AVATAR_SIZE,
    height: CHAT_LIST_AVATAR_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: CHAT_LIST_AVATAR_SIZE / 2,
    backgroundColor: colors.textSecondary,
  },
}));
