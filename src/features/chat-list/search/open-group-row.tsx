import { Text, View } from 'react-native';
import { joinGroup, openGroupPreview } from '@/features/groups/joining/join-group';
import { type OpenGroup, useJoiningStore } from '@/features/groups/joining/open-groups';
import { formatMemberCount, formatSubscriberCount } from '@/model/count-texts';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { SpaceMark } from '@/ui/space-mark';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { RowWithButton } from '../row-with-button';

interface OpenGroupRowProps {
  group: OpenGroup;
  onJoined(): void;
}

export function OpenGroupRow({ group, onJoined }: OpenGroupRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const joiningId = useJoiningStore((state) => state.joiningGroupId);
  const join = async () => {
    if (await joinGroup(group)) onJoined();
  };
  const detail = group.isChannel
    ? `Канал · ${formatSubscriberCount(group.memberCount)}`
    : `Открытая группа · ${formatMemberCount(group.memberCount)}`;
  return (
    <RowWithButton
      label={`${group.title}, ${detail}`}
      style={styles.row}
      onPress={() => openGroupPreview(group)}
      button={
        <Button
          small
          label={group.isChannel ? 'Подписаться' : 'Вступить'}
          busy={joiningId === group.id}
          onPress={joiningId ? undefined : () => void join()}
        />
      }
    >
      <View>
        <Avatar
          name={group.title}
          size={44}
          color={group.avatarRef ? colors.notificationIcon : colors.placeholderIcon}
          uri={group.avatarRef}
          groupBadge={!group.isChannel}
          channelBadge={group.isChannel}
        />
        <SpaceMark spaceId={group.spaceId} />
      </View>
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {group.title}
        </Text>
        <Text style={styles.detail} numberOfLines={1}>
          {detail}
        </Text>
      </View>
    </RowWithButton>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 8 },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 15, lineHeight: 20, fontWeight: '600' },
  detail: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
