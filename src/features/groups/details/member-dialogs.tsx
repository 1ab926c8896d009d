import { changeConversationMemberRole, setConversationMemberTag } from '@/api/conversations-api';
import { confirmRemoveContact } from '@/features/people/remove-contact';
import { useOpenProfile } from '@/features/people/use-open-profile';
import { formatContactLabel } from '@/model/people';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { askBefore } from '@/store/alert-store';
import { useContactsStore } from '@/store/contacts-store';
import { ActionMenu, type ActionMenuItem } from '@/ui/action-menu';
import { MemberTagSheet } from '../member-tag-sheet';
import { BotChatRightsSheet } from './bot-chat-rights-sheet';
import { isManager } from './member-list-rules';
import type { Group } from './use-group';
import type { MemberActions } from './use-member-actions';

export interface MemberTarget {
  member: ConversationMember;
  dialog: 'menu' | 'tag' | 'rights';
}

interface MemberDialogsProps {
  group: Group;
  detail: ConversationDetail;
  actions: MemberActions;
  target: MemberTarget | null;
  setTarget(target: MemberTarget | null): void;
}

/** What is open about one member: at most one of these. */
export function MemberDialogs({ group, detail, actions, target, setTarget }: MemberDialogsProps) {
  if (!target) return null;
  const { member, dialog } = target;
  const close = () => setTarget(null);
  const done = (changed: ConversationMember) => {
    group.putMember(changed);
    close();
  };
  if (dialog === 'tag') {
    return (
      <MemberTagSheet
        member={member}
        onSave={(userId, tag) => setConversationMemberTag(detail.id, userId, tag)}
        onDone={done}
        onCancel={close}
      />
    );
  }
  if (dialog === 'rights') {
    return (
      <BotChatRightsSheet
        member={member}
        isChannel={detail.isChannel === true}
        onSave={(userId, rights) => changeConversationMemberRole(detail.id, userId, 'ADMIN', rights)}
        onDone={done}
        onDemote={() => {
          close();
          void actions.changeRole(member, 'MEMBER');
        }}
        onCancel={close}
      />
    );
  }
  return <MemberMenu {...{ detail, actions, member, setTarget }} />;
}

type MemberMenuProps = Pick<MemberDialogsProps, 'detail' | 'actions' | 'setTarget'> & {
  member: ConversationMember;
};

function MemberMenu({ detail, actions, member, setTarget }: MemberMenuProps) {
  const openProfile = useOpenProfile();
  const contact = useContactsStore((state) => state.contactsById[member.userId]);
  const label = formatContactLabel(member.user, contact?.displayAlias);
  const { isBot } = member.user;
  const manages = isManager(detail);
  const askToRemove = () => {
    const from = detail.isChannel ? 'канала' : 'группы';
    askBefore(`Удалить пользователя из ${from}?`, `${label} будет удалён(а) из ${from}.`, 'Удалить', () =>
      actions.remove(member.userId),
    );
  };
  const items: (ActionMenuItem | false)[] = [
    { icon: 'message-circle', label: 'Написать сообщение', onPress: () => void actions.write(member) },
    { icon: 'user', label: 'Открыть профиль', onPress: () => openProfile(member.userId) },
    contact
      ? {
          icon: 'user-minus',
          label: 'Удалить из контактов',
          onPress: () => confirmRemoveContact(member.userId),
        }
      : !isBot && {
          icon: 'user-plus',
          label: 'Добавить в контакты',
          onPress: () => void actions.addContact(member),
        },
    manages && {
      icon: 'tag',
      label: member.tag ? 'Изменить тег' : 'Назначить тег',
      onPress: () => setTarget({ member, dialog: 'tag' }),
    },
    manages &&
      isBot === true &&
      member.role === 'ADMIN' && {
        icon: 'sliders',
        label: 'Права бота',
        onPress: () => setTarget({ member, dialog: 'rights' }),
      },
    manages &&
      member.role === 'MEMBER' && {
        icon: 'user-check',
        label: 'Назначить администратором',
        onPress: () => {
          if (isBot) setTarget({ member, dialog: 'rights' });
          else void actions.changeRole(member, 'ADMIN');
        },
      },
    manages &&
      member.role === 'ADMIN' && {
        icon: 'user-minus',
        label: 'Снять права администратора',
        onPress: () => void actions.changeRole(member, 'MEMBER'),
      },
    manages &&
      member.role !== 'OWNER' && {
        icon: 'user-x',
        label: detail.isChannel ? 'Удалить из канала' : 'Удалить из группы',
        destructive: true,
        onPress: askToRemove,
      },
  ];
  const close = () => setTarget(null);
  return <ActionMenu title={label} items={items} onClose={close} />;
}
