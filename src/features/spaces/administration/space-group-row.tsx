import { useRouter } from 'expo-router';
import { Pressable, Text, View } from 'react-native';
import { openGroupPreview } from '@/features/groups/joining/join-group';
import { openChatScreen } from '@/features/navigation/open-chat';
import { getAvatarColor } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { IconButton } from '@/ui/icon-button';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { LeaveOrDeleteButton } from '../visibility/space-row';
import type { SpaceGroup } from './space-groups';
import type { useLeaveOrDeleteGroup } from './use-space-groups';

interface SpaceGroupRowProps {
  group: SpaceGroup;
  leaveOrDelete: ReturnType<typeof useLeaveOrDeleteGroup>;
}

export function SpaceGroupRow({ group, leaveOrDelete }: SpaceGroupRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const { id, title, avatarRef, memberCount, myRole, isOpen } = group;
  const openDetails = () => router.push({ pathname: '/group/details', params: { chatId: id } });
  const open = () => {
    if (myRole) void openChatScreen(id);
    else if (isOpen) openGroupPreview(group);
    else openDetails();
  };
  return (
    <View style={styles.row}>
      <Pressable style={pressFill(styles.group, colors.fillSubtle)} accessibilityRole="button" onPress={open}>
        <Avatar name={title} size={44} color={getAvatarColor(id)} uri={avatarRef} />
        <View style={styles.texts}>
          <Text style={styles.title} numberOfLines={1}>
            {title}
          </Text>
          <Text style={styles.count}>
            {memberCount} {memberCount === 1 ? 'участник' : 'участников'}
          </Text>
        </View>
        {myRole ? null : <Text style={styles.action}>{isOpen ? 'Вступить' : 'Управление'}</Text>}
      </Pressable>
      {myRole === 'OWNER' || myRole === 'ADMIN' ? (
        <IconButton
          icon="edit-2"
          size={18}
          color={colors.accent}
          hitSlop={4}
          style={styles.button}
          label="Управление"
          onPress={openDetails}
        />
      ) : null}
      {myRole && myRole !== 'OWNER' ? (
        <LeaveOrDeleteButton
          icon="log-out"
          label="Покинуть"
          isBusy={leaveOrDelete.leavingId === id}
          onPress={() => leaveOrDelete.confirmLeave(group)}
        />
      ) : null}
      {myRole === 'OWNER' ? (
        <LeaveOrDeleteButton
          icon="trash-2"
          label="Удалить"
          isBusy={leaveOrDelete.deletingId === id}
          onPress={() => leaveOrDelete.confirmDelete(group)}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingRight: 8 },
  group: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 10,
    paddingLeft: 16,
    paddingRight: 8,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  count: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  action: { color: colors.accent, fontSize: 14, fontWeight: '600' },
  button: { width: 36, height: 44, alignItems: 'center', justifyContent: 'center' },
}));
