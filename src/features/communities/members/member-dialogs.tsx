import type { ReactElement } from 'react';
import { confirmRemoveContact } from '@/features/people/remove-contact';
import { useOpenProfile } from '@/features/people/use-open-profile';
import { formatContactLabel } from '@/model/people';
import { confirmAction } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { type BotRightsProps, type Community, KIND_GENITIVE, type Member } from './community';
import { MemberTagSheet } from './member-tag-sheet';
import type { MemberActions } from './use-member-actions';

export interface MemberTarget<M extends Member> {
  member: M;
  dialog: 'menu' | 'tag' | 'rights';
}

interface MemberDialogsProps<M extends Member, Right extends string> {
  community: Community<M, Right>;
  actions: MemberActions;
  target: MemberTarget<M> | null;
  setTarget(target: MemberTarget<M> | null): void;
  renderRights(props: BotRightsProps<M, Right>): ReactElement;
}

/** Dialogs about one member; at most one is open. */
export function MemberDialogs<M extends Member, Right extends string>(props: MemberDialogsProps<M, Right>) {
  const { community, actions, target, setTarget, renderRights } = props;
  if (!target) return null;
  const { member, dialog } = target;
  const close = () => setTarget(null);
  const finish = (changed: M) => {
    community.updateDisplayedMember(changed);
    close();
  };
  if (dialog === 'tag') {
    return <MemberTagSheet member={member} onSave={community.setTag} onDone={finish} onCancel={close} />;
  }
  if (dialog === 'rights') {
    return renderRights({
      member,
      onSave: (userId, rights) => community.setRole(userId, 'ADMIN', rights),
      onDone: finish,
      onDemote() {
        close();
        void actions.changeRole(member.userId, 'MEMBER');
      },
      onCancel: close,
    });
  }
  return <MemberMenu community={community} actions={actions} member={member} setTarget={setTarget} />;
}

/** Removes the member after confirmation. */
export function confirmRemoveMember(
  { userId, user }: Member,
  kind: keyof typeof KIND_GENITIVE,
  actions: MemberActions,
) {
  const alias = useContactsStore.getState().contactsById[userId]?.displayAlias;
  confirmAction(
    `Удалить ${user.isBot ? 'бота' : 'пользователя'} из ${KIND_GENITIVE[kind]}?`,
    `${formatContactLabel(user, alias)} будет удалён${user.isBot ? '' : '(а)'} из ${KIND_GENITIVE[kind]}.`,
    'Удалить',
    () => actions.remove(userId),
  );
}

type MemberMenuProps<M extends Member, Right extends string> = Omit<
  MemberDialogsProps<M, Right>,
  'target' | 'renderRights'
> & { member: M };

function MemberMenu<M extends Member, Right extends string>(props: MemberMenuProps<M, Right>) {
  const { community, actions, member, setTarget } = props;
  const { kind, canManage } = community;
  const { userId, user, role } = member;
  const openProfile = useOpenProfile();
  const contact = useContactsStore((state) => state.contactsById[userId]);
  const areContactsLoaded = useContactsStore((state) => state.isLoaded);
  const items: (ActionMenuItem | false)[] = [
    { icon: 'message-circle', label: 'Написать сообщение', onPress: () => void actions.openChat(userId) },
    { icon: 'user', label: 'Открыть профиль', onPress: () => openProfile(userId) },
    contact
      ? { icon: 'user-minus', label: 'Удалить из контактов', onPress: () => confirmRemoveContact(userId) }
      : areContactsLoaded &&
        !user.isBot && {
          icon: 'user-plus',
          label: 'Добавить в контакты',
          onPress: () => void actions.addContact(userId),
        },
    canManage && {
      icon: 'tag',
      label: member.tag ? 'Изменить тег' : 'Назначить тег',
      onPress: () => setTarget({ member, dialog: 'tag' }),
    },
    canManage &&
      user.isBot === true &&
      role === 'ADMIN' && {
        icon: 'sliders',
        label: 'Права бота',
        onPress: () => setTarget({ member, dialog: 'rights' }),
      },
    canManage &&
      role === 'MEMBER' && {
        icon: 'user-check',
        label: 'Назначить администратором',
        onPress: () => {
          if (user.isBot) setTarget({ member, dialog: 'rights' });
          else void actions.changeRole(userId, 'ADMIN');
        },
      },
    canManage &&
      role === 'ADMIN' && {
        icon: 'user-minus',
        label: 'Снять права администратора',
        onPress: () => void actions.changeRole(userId, 'MEMBER'),
      },
    canManage &&
      role !== 'OWNER' && {
        icon: 'user-x',
        label: `Удалить из ${KIND_GENITIVE[kind]}`,
        destructive: true,
        onPress: () => confirmRemoveMember(member, kind, actions),
      },
  ];
  const label = formatContactLabel(user, contact?.displayAlias);
  return <ActionMenu title={label} items={items} onClose={() => setTarget(null)} />;
}
