import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { changeGroup, type GroupChange, getConversation } from '@/api/conversations-api';
import { decryptGroupDescription, decryptGroupTitle } from '@/crypto/metadata';
import { hasAlnumEdges } from '@/features/auth/profile-rules';
import type { ConversationDetail } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useGoBack } from '@/ui/back-button';
import { useAvatarChoice } from './use-avatar-choice';

export interface GroupSwitch {
  label: string;
  hint: string;
  value: boolean;
  isBusy: boolean;
  change(isOn: boolean): Promise<void>;
  /** Behind the rest of the row. */
  leadsTo?: { pathname: '/group/topics'; params: { chatId: string } };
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

interface Texts {
  title: string;
  description: string;
}

async function loadGroup(chatId: string) {
  const group = await getConversation(chatId);
  const { titleCiphertext, descriptionCiphertext } = group;
  const title = titleCiphertext ? await decryptGroupTitle(chatId, titleCiphertext) : null;
  const description = descriptionCiphertext
    ? await decryptGroupDescription(chatId, descriptionCiphertext)
    : null;
  return { group, texts: { title: title || group.title || '', description: description ?? '' } };
}

export function useGroupForm(chatId: string) {
  const router = useRouter();
  const goBack = useGoBack();
  const [group, setGroup] = useState<ConversationDetail | null>(null);
  const [loadError, setLoadError] = useState<string | null>(null);
  const [saved, setSaved] = useState<Texts>({ title: '', description: '' });
  const [title, setTitle] = useState('');
  const [description, setDescription] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [busy, setBusy] = useState<ReadonlySet<Setting>>(new Set());
  const [error, setError] = useState<string | null>(null);
  const { avatar: picked, pickAvatar } = useAvatarChoice(null, setError);

  useEffect(() => {
    let isCurrent = true;
    loadGroup(chatId).then(
      (loaded) => {
        if (!isCurrent) return;
        setGroup(loaded.group);
        setSaved(loaded.texts);
        setTitle(loaded.texts.title);
        setDescription(loaded.texts.description);
      },
      () => isCurrent && setLoadError('Не удалось загрузить группу'),
    );
    return () => {
      isCurrent = false;
    };
  }, [chatId]);
  useFocusEffect(
    useCallback(() => {
      // The page of the topics may have changed these two.
      const takeTopics = ({ topicsEnabled, topicsLayout }: ConversationDetail) =>
        setGroup((shown) => shown && { ...shown, topicsEnabled, topicsLayout });
      getConversation(chatId).then(takeTopics, () => {});
    }, [chatId]),
  );

  const typedTitle = title.trim();
  const typedDescription = description.trim();
  const isChanged =
    typedTitle !== saved.title || typedDescription !== saved.description.trim() || picked !== null;
  const canSave = !isSaving && group !== null && isChanged && hasAlnumEdges(typedTitle);

  const save = async () => {
    if (!canSave) return;
    setSaving(true);
    setError(null);
    try {
      await changeGroup(chatId, {
        title: typedTitle,
        avatarRef: picked ?? undefined,
        description: typedDescription === saved.description.trim() ? undefined : typedDescription,
      });
      void useConversationListStore.getState().syncFromServer();
      goBack();
    } catch {
      setError('Не удалось сохранить изменения');
      setSaving(false);
    }
  };
  const setBusyWith = (setting: Setting, isBusy: boolean) =>
    setBusy((before) => {
      const next = new Set(before);
      if (isBusy) next.add(setting);
      else next.delete(setting);
      return next;
    });
  const flip = async (setting: Setting, isOn: boolean, failure: string) => {
    if (busy.has(setting)) return;
    setBusyWith(setting, true);
    setError(null);
    try {
      // A title that was typed here goes along; else the one that the server has.
      const own: GroupChange = typedTitle && typedTitle !== saved.title ? { title: typedTitle } : {};
      const changed = await changeGroup(chatId, { ...own, [setting]: isOn });
      setGroup(changed);
      if (own.title) setSaved((before) => ({ ...before, title: typedTitle }));
      if (setting === 'topicsEnabled' && isOn && changed.topicsEnabled) {
        router.push({ pathname: '/group/topics', params: { chatId } });
      }
    } catch {
      setError(failure);
    }
    setBusyWith(setting, false);
  };
  const switches = Object.entries(group?.isChannel ? CHANNEL_TEXTS : GROUP_TEXTS).flatMap(
    ([name, { label, hint, failure }]): GroupSwitch[] => {
      const setting = name as Setting;
      // A server without topics says nothing of them.
      if (!group || (setting === 'topicsEnabled' && group.topicsEnabled === undefined)) return [];
      const isTopics = setting === 'topicsEnabled';
      const layout = group.topicsEnabled ? (group.topicsLayout === 'list' ? ' · список' : ' · вкладки') : '';
      return [
        {
          label,
          hint: isTopics ? hint + layout : hint,
          value: group[setting] === true,
          isBusy: busy.has(setting),
          change: (isOn) => flip(setting, isOn, failure),
          leadsTo: isTopics ? { pathname: '/group/topics', params: { chatId } } : undefined,
        },
      ];
    },
  );
  return {
    ...{ group, loadError, title, setTitle, description, setDescription, pickAvatar, switches },
    ...{ isSaving, canSave, save, error },
    avatar: picked ?? group?.avatarRef ?? null,
    shownName: typedTitle || saved.title || 'Группа',
  };
}

export type GroupForm = ReturnType<typeof useGroupForm>;
