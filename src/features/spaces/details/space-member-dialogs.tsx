import { changeSpaceMemberRole, setSpaceMemberTag } from '@/api/spaces-api';
import { MemberTagSheet } from '@/features/groups/member-tag-sheet';
import { confirmRemoveContact } from '@/features/people/remove-contact';
import { useOpenProfile } from '@/features/people/use-open-profile';
import { formatContactLabel } from '@/model/people';
import type { Space, SpaceMember } from '@/model/types/spaces';
import { askBefore } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { BotRightsSheet } from './space-bot-rights-sheet';
import { useSpacePagesStore } from './space-pages-store';
import { isSpaceManager } from './space-rules';
import { putSpaceMember, type SpaceActions } from './use-space-actions';

export interface SpaceMemberTarget {
  member: SpaceMember;
  dialog: 'menu' | 'tag' | 'rights';
}

interface SpaceMemberDialogsProps {
  space: Space;
  actions: SpaceActions;
  target: SpaceMemberTarget;
  setTarget(target: SpaceMemberTarget | null): void;
}

/** What is open about one member of a space. */
export function SpaceMemberDialogs({ space, actions, target, setTarget }: SpaceMemberDialogsProps) {
  const { member, dialog } = target;
  const close = () => setTarget(null);
  const done = (changed: SpaceMember) => {
    putSpaceMember(space.id, changed);
    close();
  };
  const { change } = useSpacePagesStore.getState();
  if (dialog === 'tag') {
    return (
      <MemberTagSheet
        member={member}
        onSave={(userId, tag) => change(space.id, () => setSpaceMemberTag(space.id, userId, tag))}
        onDone={done}
        onCancel={close}
      />
    );
  }
  if (dialog === 'rights') {
    return (
      <BotRightsSheet
        member={member}
        onSave={(userId, rights) =>
          change(space.id, () => changeSpaceMemberRole(space.id, userId, 'ADMIN', rights))
        }
        onDone={done}
        onDemote={() => {
          close();
          void actions.changeRole(member, 'MEMBER');
        }}
        onCancel={close}
      />
    );
  }
  return <SpaceMemberMenu {...{ space, actions, member, setTarget }} />;
}

/** Asks first. */
export function confirmSpaceRemoval(member: SpaceMember, actions: SpaceActions) {
  const alias = useContactsStore.getState().contactsById[member.userId]?.displayAlias;
  askBefore(
    `Удалить ${member.user.isBot ? 'бота' : 'пользователя'} из пространства?`,
    `${formatContactLabel(member.user, alias)} будет удалён${member.user.isBot ? '' : '(а)'} из пространства.`,
    'Удалить',
    () => actions.remove(member.userId),
  );
}

type SpaceMemberMenuProps = Omit<SpaceMemberDialogsProps, 'target'> & { member: SpaceMember };

function SpaceMemberMenu({ space, actions, member, setTarget }: SpaceMemberMenuProps) {
  const openProfile = useOpenProfile();
  const contact = useContactsStore((state) => state.contactsById[member.userId]);
  const manages = isSpaceManager(space);
  const leads = manages && member.role !== 'OWNER';
  const isAdmin = member.role === 'ADMIN';
  const close = () => setTarget(null);
  const items: (ActionMenuItem | false)[] = [
    { icon: 'message-circle', label: 'Написать сообщение', onPress: () => void actions.write(member) },
    { icon: 'user', label: 'Открыть профиль', onPress: () => openProfile(member.userId) },
    {
      icon: contact ? 'user-minus' : 'user-plus',
      label: contact ? 'Удалить из контактов' : 'Добавить в контакты',
      onPress: () => (contact ? confirmRemoveContact(member.userId) : void actions.addContact(member)),
    },
    manages && {
      icon: 'tag',
      label: member.tag ? 'Изменить тег' : 'Назначить тег',
      onPress: () => setTarget({ member, dialog: 'tag' }),
    },
    leads && {
      icon: isAdmin ? 'user-minus' : 'user-check',
      label: isAdmin ? 'Снять права администратора' : 'Назначить администратором',
      onPress: () => void actions.changeRole(member, isAdmin ? 'MEMBER' : 'ADMIN'),
    },
    leads && {
      icon: 'user-x',
      label: 'Удалить из пространства',
      destructive: true,
      onPress: () => confirmSpaceRemoval(member, actions),
    },
  ];
  return (
    <ActionMenu
      title={formatContactLabel(member.user, contact?.displayAlias)}
      items={items}
      onClose={close}
    />
  );
}
