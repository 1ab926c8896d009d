import { useRouter } from 'expo-router';
import { NotificationSettingsMenu } from '@/features/notifications/notification-settings-menu';
import { isSpaceManager } from '@/model/spaces';
import type { Space } from '@/model/types/spaces';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import type { SpaceActions } from './use-space-actions';

export interface OpenSpaceMenu {
  kind: 'more' | 'notifications';
  topOffset?: number;
}

interface SpaceMenusProps {
  space: Space;
  actions: SpaceActions;
  menu: OpenSpaceMenu;
  setMenu(menu: OpenSpaceMenu | null): void;
  onLeave(): void;
}

/** The menus of a space's page. */
export function SpaceMenus({ space, actions, menu, setMenu, onLeave }: SpaceMenusProps) {
  const router = useRouter();
  const close = () => setMenu(null);
  const { dndDays = null, dndFromMinutes = null, dndToMinutes = null, dndTimezone = null } = space;
  if (menu.kind === 'notifications') {
    return (
      <NotificationSettingsMenu
        muted={space.muted}
        mutedUntil={space.mutedUntil}
        schedule={{ dndDays, dndFromMinutes, dndToMinutes, dndTimezone }}
        scopeLabel="пространства"
        onClose={close}
        onChangeMute={(muted, until) => {
          const mutedUntil = muted ? until : null;
          void actions.changePrefs({ muted, ...(mutedUntil && { mutedUntil }) }, { muted, mutedUntil });
        }}
        onChangeSchedule={(schedule) => void actions.changePrefs(schedule, schedule)}
      />
    );
  }
  const createOpenHandler = (pathname: '/space/groups' | '/space/edit' | '/space/add-member') => () =>
    router.push({ pathname, params: { spaceId: space.id } });
  const canManage = isSpaceManager(space);
  const items: (ActionMenuItem | false)[] = [
    {
      icon: space.muted ? 'bell-off' : 'bell',
      label: 'Уведомления пространства',
      onPress: () => setMenu({ kind: 'notifications' }),
    },
    { icon: 'bell', label: 'Перейти в уведомления', onPress: () => void actions.openNotices() },
    { icon: 'users', label: 'Группы', onPress: createOpenHandler('/space/groups') },
    canManage && { icon: 'settings', label: 'Управление', onPress: createOpenHandler('/space/edit') },
    canManage && {
      icon: 'user-plus',
      label: 'Добавить участника',
      onPress: createOpenHandler('/space/add-member'),
    },
    { icon: 'log-out', label: 'Покинуть пространство', destructive: true, onPress: onLeave },
  ];
  return <ActionMenu items={items} topOffset={menu.topOffset} transparentBackdrop onClose={close} />;
}
