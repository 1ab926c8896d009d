import { useRouter } from 'expo-router';
import { useState } from 'react';
import { changeGroup, type GroupChange, getConversation } from '@/api/conversations-api';
import { decryptGroupDescription, decryptGroupTitle } from '@/crypto/metadata';
import { type DecryptedSubject, useEditForm } from '@/features/communities/forms/use-edit-form';
import { hasAlnumEdges } from '@/model/profile-rules';
import type { ConversationDetail } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';

export interface GroupSwitch {
  label: string;
  hint: string;
  value: boolean;
  isBusy: boolean;
  change(isOn: boolean): Promise<void>;
  /** Opened by tapping the rest of the row. */
  href?: { pathname: '/group/topics'; params: { chatId: string } };
}

type Setting = 'isOpen' | 'discussionsEnabled' | 'historyVisibleToNewMembers' | 'topicsEnabled';

interface SettingTexts {
  label: string;
  hint: string;
  failure: string;
}

const CHANNEL_TEXTS: Partial<Record<Setting, SettingTexts>> = {
  isOpen: {
    label: 'Публичный канал',
    hint: 'Канал можно найти в поиске и каталоге каналов — подписаться без приглашения',
    failure: 'Не удалось изменить открытость группы',
  },
  discussionsEnabled: {
    label: 'Комментарии к постам',
    hint: 'Подписчики смогут обсуждать посты в отдельном чате под каждым постом',
    failure: 'Не удалось изменить настройку комментариев',
  },
};
const GROUP_TEXTS: Record<Setting, SettingTexts> = {
  isOpen: {
    label: 'Открытая группа',
    hint: 'Находится в поиске по пространству — можно вступить без приглашения',
    failure: 'Не удалось изменить открытость группы',
  },
  discussionsEnabled: {
    label: 'Комментарии к сообщениям',
    hint: 'Любой участник сможет открыть обсуждение к отдельному сообщению — как отдельный чат',
    failure: 'Не удалось изменить настройку комментариев',
  },
  historyVisibleToNewMembers: {
    label: 'История для новых участников',
    hint: 'Вступившие в группу смогут читать сообщения, отправленные до их вступления. Действует только для тех, кто вступит после включения — уже состоящим участникам ничего не изменится',
    failure: 'Не удалось изменить настройку истории сообщений',
  },
  topicsEnabled: {
    label: 'Темы',
    hint: 'Чат группы будет разделён на темы, созданные администраторами и участниками',
    failure: 'Не удалось изменить настройку тем',
  },
};

async function loadGroup(chatId: string): Promise<DecryptedSubject<ConversationDetail>> {
  const group = await getConversation(chatId);
  const { titleCiphertext, descriptionCiphertext } = group;
  const title = titleCiphertext ? await decryptGroupTitle(chatId, titleCiphertext) : null;
  const description = descriptionCiphertext
    ? await decryptGroupDescription(chatId, descriptionCiphertext)
    : null;
  return { subject: group, texts: { name: title || group.title || '', description: description ?? '' } };
}

export function useGroupForm(chatId: string) {
  const router = useRouter();
  const [busySettings, setBusySettings] = useState<ReadonlySet<Setting>>(new Set());
  const form = useEditForm(chatId, {
    load: loadGroup,
    loadFailure: 'Не удалось загрузить группу',
    fallbackName: 'Группа',
    async send({ name: title, ...others }) {
      await changeGroup(chatId, { title, ...others });
      void useConversationListStore.getState().syncFromServer();
    },
  });
  const { subject: group, setError } = form;

  const setSettingBusy = (setting: Setting, isBusy: boolean) =>
    setBusySettings((previous) => {
      const next = new Set(previous);
      if (isBusy) next.add(setting);
      else next.delete(setting);
      return next;
    });
  const toggleSetting = async (setting: Setting, isOn: boolean, failure: string) => {
    if (busySettings.has(setting)) return;
    setSettingBusy(setting, true);
    setError(null);
    try {
      // Every change sends the title, too: the one typed here, or else `changeGroup` adds the server's.
      const { name } = form.changes;
      const titleChange: GroupChange = name && hasAlnumEdges(name) ? { title: name } : {};
      const changedGroup = await changeGroup(chatId, { ...titleChange, [setting]: isOn });
      form.applySubject(changedGroup, titleChange.title !== undefined);
      if (setting === 'topicsEnabled' && isOn && changedGroup.topicsEnabled) {
        router.push({ pathname: '/group/topics', params: { chatId } });
      }
    } catch {
      setError(failure);
    }
    setSettingBusy(setting, false);
  };
  const switches = Object.entries(group?.isChannel ? CHANNEL_TEXTS : GROUP_TEXTS).flatMap(
    ([name, { label, hint, failure }]): GroupSwitch[] => {
      const setting = name as Setting;
      const isTopics = setting === 'topicsEnabled';
      // A server without topic support omits the field.
      if (!group || (isTopics && group.topicsEnabled === undefined)) return [];
      const layoutHint = group.topicsLayout === 'list' ? ' · список' : ' · вкладки';
      return [
        {
          label,
          hint: isTopics && group.topicsEnabled ? hint + layoutHint : hint,
          value: group[setting] === true,
          isBusy: busySettings.has(setting),
          change: (isOn) => toggleSetting(setting, isOn, failure),
          href: isTopics ? { pathname: '/group/topics', params: { chatId } } : undefined,
        },
      ];
    },
  );
  return { form, switches };
}
