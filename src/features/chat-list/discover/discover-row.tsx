import { PixelRatio, Text, View } from 'react-native';
import { joinGroup, openGroupPreview } from '@/features/groups/joining/join-group';
import { type OpenGroup, useJoiningStore } from '@/features/groups/joining/open-groups';
import { formatMemberCount, formatSubscriberCount } from '@/model/count-texts';
import { getAvatarColor, resolveAvatarUri } from '@/model/people';
import type { UserSummary } from '@/model/types/people';
import { Avatar, type AvatarProps, CHAT_LIST_AVATAR_SIZE } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { SpaceMark } from '@/ui/space-mark';
import { makeStyles } from '@/ui/theme/make-styles';
import { PREVIEW_LINE_HEIGHT, PREVIEW_LINES } from '../chat-row';
import { openDirectChat } from '../open-chat-from-list';
import { RowWithButton } from '../row-with-button';
import type { DiscoverItem } from './discover-store';

export const DiscoverRow = ({ item }: { item: DiscoverItem }) =>
  item.kind === 'bot' ? <BotRow bot={item.bot} /> : <GroupRow group={item.group} />;

function BotRow({ bot }: { bot: UserSummary }) {
  const open = () => void openDirectChat(bot);
  const name = bot.displayName || bot.username || 'Бот';
  return (
    <Row
      avatar={{ name, color: getAvatarColor(bot.id), uri: resolveAvatarUri(bot), botBadge: true }}
      spaceId={null}
      detail={bot.bio || 'Бот'}
      button="Открыть"
      onPress={open}
      onPressButton={open}
    />
  );
}

function GroupRow({ group }: { group: OpenGroup }) {
  const joiningId = useJoiningStore((state) => state.joiningGroupId);
  const { id, title, avatarRef, isChannel, memberCount, spaceId } = group;
  return (
    <Row
      avatar={{
        name: title,
        color: getAvatarColor(id),
        uri: avatarRef,
        groupBadge: !isChannel,
        channelBadge: isChannel,
      }}
      spaceId={spaceId}
      detail={isChannel ? formatSubscriberCount(memberCount) : formatMemberCount(memberCount)}
      button={isChannel ? 'Подписаться' : 'Вступить'}
      isBusy={joiningId === id}
      disabled={joiningId !== null}
      onPress={() => openGroupPreview(group)}
      onPressButton={() => void joinGroup(group)}
    />
  );
}

interface RowProps {
  avatar: AvatarProps;
  spaceId: string | null;
  detail: string;
  button: string;
  isBusy?: boolean;
  disabled?: boolean;
  onPress(): void;
  onPressButton(): void;
}

function Row({ avatar, spaceId, detail, button, isBusy, disabled, onPress, onPressButton }: RowProps) {
  const styles = useStyles();
  return (
    <RowWithButton
      label={`${avatar.name}, ${detail}`}
      style={styles.row}
      disabled={disabled}
      onPress={onPress}
      button={<Button small label={button} busy={isBusy} onPress={disabled ? undefined : onPressButton} />}
    >
      <View>
        <Avatar {...avatar} size={CHAT_LIST_AVATAR_SIZE} />
        <SpaceMark spaceId={spaceId} />
      </View>
      <View style={styles.texts}>
        <Text style={styles.title} numberOfLines={1}>
          {avatar.name}
        </Text>
        <Text style={[styles.detail, { minHeight: detailHeight() }]} numberOfLines={PREVIEW_LINES}>
          {detail}
        </Text>
      </View>
    </RowWithButton>
  );
}

const detailHeight = () => Math.ceil(PREVIEW_LINES * PREVIEW_LINE_HEIGHT * PixelRatio.getFontScale());

/** Placeholder while suggestions load. */
export function DiscoverSkeletonRow() {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <SkeletonBar width={CHAT_LIST_AVATAR_SIZE} height={CHAT_LIST_AVATAR_SIZE} />
      <View style={styles.texts}>
        <SkeletonBar width="55%" height={15} />
        <SkeletonBar width="35%" height={12} style={styles.secondBar} />
      </View>
      <SkeletonBar width={72} height={24} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingLeft: 11,
    paddingRight: 14,
    paddingVertical: 9,
  },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '600' },
  detail: { color: colors.textSecondary, fontSize: 14, lineHeight: PREVIEW_LINE_HEIGHT },
  secondBar: { marginTop: 8 },
}));
