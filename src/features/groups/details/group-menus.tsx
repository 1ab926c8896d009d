import { useRouter } from 'expo-router';
import { AutoDeleteMenu } from '@/features/chat-actions/auto-delete-menu';
import { alertOnFailure } from '@/features/chat-actions/chat-actions';
import { openChatScreen } from '@/features/navigation/open-chat';
import { NotificationSettingsMenu } from '@/features/notifications/notification-settings-menu';
import { openReportSheet } from '@/features/people/report-store';
import { isScheduleEnabled } from '@/model/quiet-time';
import type { ConversationDetail, NotificationSchedule } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { canManageGroup } from './can-manage-group';

export interface GroupMenu {
  kind: 'more' | 'notifications' | 'auto-delete';
  /** Position below the button that opened the menu. */
  topOffset?: number;
}

/** Mute settings of a chat. */
export type MuteSettings = Pick<ConversationDetail, 'muted' | 'mutedUntil' | keyof NotificationSchedule>;

interface GroupMenusProps {
  menu: GroupMenu;
  setMenu(menu: GroupMenu | null): void;
  detail: ConversationDetail;
  muteSettings: MuteSettings;
  leaveOrDelete: Record<'confirmLeave' | 'confirmDelete', (detail: ConversationDetail) => void>;
  onChanged(change: Partial<ConversationDetail>): void;
}

/** Menus of a group page; one can open the next. */
export function GroupMenus({
  menu,
  setMenu,
  detail,
  muteSettings,
  leaveOrDelete,
  onChanged,
}: GroupMenusProps) {
  const router = useRouter();
  const { id, isChannel, myRole } = detail;
  const params = { chatId: id };
  const { topOffset } = menu;
  const close = () => setMenu(null);
  const open = (kind: GroupMenu['kind']) => setMenu({ kind, topOffset });
  const chats = useConversationListStore.getState();
  if (menu.kind === 'notifications') {
    return (
      <NotificationSettingsMenu
        muted={muteSettings.muted ?? false}
        mutedUntil={muteSettings.mutedUntil ?? null}
        schedule={isScheduleEnabled(muteSettings) ? muteSettings : null}
        scopeLabel={isChannel ? 'канала' : 'группы'}
        onClose={close}
        onChangeMute={(muted, mutedUntil) =>
          void alertOnFailure(
            chats.setMuted(id, muted, mutedUntil).then(() => onChanged({ muted, mutedUntil })),
          )
        }
        onChangeSchedule={(schedule) =>
          void alertOnFailure(chats.setNotificationSchedule(id, schedule).then(() => onChanged(schedule)))
        }
      />
    );
  }
  if (menu.kind === 'auto-delete') {
    return (
      <AutoDeleteMenu
        conversationId={id}
        current={detail.autoDeleteSeconds ?? null}
        topOffset={topOffset}
        onBack={() => open('more')}
        onClose={close}
        onChanged={(autoDeleteSeconds) => onChanged({ autoDeleteSeconds })}
      />
    );
  }
  const canManage = canManageGroup(detail);
  const items: (ActionMenuItem | false)[] = [
    {
      icon: isChannel ? 'radio' : 'message-circle',
      label: isChannel ? 'Перейти в канал' : 'Чат',
      onPress: () => void openChatScreen(id),
    },
    {
      icon: muteSettings.muted ? 'bell-off' : 'bell',
      label: 'Уведомления',
      onPress: () => open('notifications'),
    },
    canManage && !isChannel && { icon: 'watch', label: 'Автоудаление', onPress: () => open('auto-delete') },
    canManage && {
      icon: 'settings',
      label: 'Управление',
      onPress: () => router.push({ pathname: '/group/edit', params }),
    },
    canManage && {
      icon: 'user-plus',
      label: 'Пригласить',
      onPress: () => router.push({ pathname: isChannel ? '/channel/access' : '/group/add-member', params }),
    },
    myRole !== 'OWNER' && {
      icon: 'alert-circle',
      label: 'Пожаловаться',
      onPress: () => openReportSheet(isChannel ? 'channel' : 'group', { conversationId: id }),
    },
    {
      icon: 'log-out',
      label: isChannel ? 'Выйти из канала' : 'Покинуть группу',
      destructive: true,
      onPress: () => leaveOrDelete.confirmLeave(detail),
    },
    myRole === 'OWNER' && {
      icon: 'trash-2',
      label: isChannel ? 'Удалить канал' : 'Удалить группу',
      destructive: true,
      onPress: () => leaveOrDelete.confirmDelete(detail),
    },
  ];
  return <ActionMenu items={items} topOffset={topOffset} transparentBackdrop onClose={close} />;
}
