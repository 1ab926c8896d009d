import { useRouter } from 'expo-router';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { PublicProfile } from '@/model/types/people';
import { useIsBlocked } from '@/store/blocked-users-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { confirmBlockUser, unblockUserWithToast } from './block-actions';
import { confirmRemoveContact } from './remove-contact';
import { openReportSheet } from './report-store';

interface ProfileMenuProps {
  person: PublicProfile;
  name: string;
  /** Missing for contacts and bots. */
  onAddContact?(): void;
  onClose(): void;
}

export function ProfileMenu({ person, name, onAddContact, onClose }: ProfileMenuProps) {
  const router = useRouter();
  const { top } = useSafeAreaInsets();
  const isBlocked = useIsBlocked(person.id);
  const isContact = useContactsStore((state) => person.id in state.contactsById);
  const { id: userId, isBot } = person;

  const items: (ActionMenuItem | false)[] = [
    isContact && {
      icon: 'edit-2',
      label: 'Изменить контакт',
      onPress: () => router.push({ pathname: '/profile/edit-contact', params: { userId } }),
    },
    isContact && {
      icon: 'user-minus',
      label: 'Удалить из контактов',
      destructive: true,
      onPress: () => confirmRemoveContact(userId),
    },
    onAddContact !== undefined && { icon: 'user-plus', label: 'Добавить в контакты', onPress: onAddContact },
    {
      icon: 'alert-circle',
      label: 'Пожаловаться',
      onPress: () => openReportSheet(isBot ? 'bot' : 'user', { targetUserId: userId }),
    },
    isBlocked
      ? { icon: 'unlock', label: 'Разблокировать', onPress: () => void unblockUserWithToast(person, name) }
      : {
          icon: 'slash',
          label: isBot ? 'Остановить и заблокировать' : 'Заблокировать',
          destructive: true,
          onPress: () => confirmBlockUser(person, name),
        },
  ];
  return <ActionMenu items={items} topOffset={top + 48} rightOffset={12} onClose={onClose} />;
}
