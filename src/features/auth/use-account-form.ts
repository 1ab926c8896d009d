import { useState } from 'react';
import { ruDateToIso } from '@/model/profile-rules';
import type { SessionUser } from '@/model/types/session';
import { ApiError } from '@/session/api-client';
import { useAuthStore } from '@/store/auth-store';
import { useSpacesStore } from '@/store/spaces-store';
import { useFreezeLayout } from '@/ui/freeze-layout';
import {
  type AccountFieldGroup,
  type AccountTexts,
  getChangedFieldGroups,
  isoToRuDate,
  splitName,
  validateFieldGroup,
} from './account-rules';

const NO_CONNECTION = 'Не удалось сохранить — проверьте соединение';

/** Tab of the global name; the other tabs are space ids. */
export const GLOBAL_NAME = 'global';

function getSavedTexts(user: SessionUser, name: string | null | undefined): AccountTexts {
  return {
    ...splitName(name),
    username: user.username ?? '',
    bio: user.bio ?? '',
    birthday: isoToRuDate(user.birthday),
  };
}

/** Manages the free-text fields of the account page and saves them together. */
export function useAccountForm(user: SessionUser) {
  const spaces = useSpacesStore((state) => state.spaces);
  const [tab, setTab] = useState(GLOBAL_NAME);
  const space = spaces.find(({ id, isLegacy }) => id === tab && !isLegacy);
  const [saved, setSaved] = useState(() => getSavedTexts(user, user.displayName));
  const [texts, setTexts] = useState(saved);
  const [errors, setErrors] = useState<Partial<Record<AccountFieldGroup, string>>>({});
  const [saving, setSaving] = useState(false);
  const changedGroups = getChangedFieldGroups(texts, saved);
  useFreezeLayout(changedGroups.length > 0);

  // Falls back to the global name if the user has left the selected space.
  const activeTab = space?.id ?? GLOBAL_NAME;
  const [loadedTab, setLoadedTab] = useState(GLOBAL_NAME);
  if (loadedTab !== activeTab) {
    const names = splitName(space ? space.displayName : user.displayName);
    setLoadedTab(activeTab);
    setSaved({ ...saved, ...names });
    setTexts({ ...texts, ...names });
    setErrors({ ...errors, name: undefined });
  }

  const send = (group: AccountFieldGroup, trimmedTexts: AccountTexts): Promise<unknown> => {
    const auth = useAuthStore.getState();
    const name = [trimmedTexts.firstName, trimmedTexts.lastName].filter(Boolean).join(' ');
    switch (group) {
      case 'name':
        return space
          ? useSpacesStore.getState().updateSpaceDisplayName(space.id, name)
          : auth.updateDisplayName(name);
      case 'username':
        return auth.updateNickname(trimmedTexts.username);
      case 'bio':
        return auth.updateBio(trimmedTexts.bio);
      case 'birthday':
        return auth.updateBirthday(ruDateToIso(trimmedTexts.birthday) ?? '');
    }
  };

  const save = async () => {
    if (saving || changedGroups.length === 0) return;
    setErrors({});
    for (const group of changedGroups) {
      const error = validateFieldGroup(group, texts, space !== undefined);
      if (error) return setErrors({ [group]: error });
    }
    setSaving(true);
    const trimmedTexts = Object.fromEntries(
      Object.entries(texts).map(([field, text]) => [field, text.trim()]),
    ) as unknown as AccountTexts;
    // Sent one by one: groups saved before a failure stay saved.
    for (const group of changedGroups) {
      try {
        await send(group, trimmedTexts);
        setSaved((previous) => ({ ...previous, ...pickGroup(group, trimmedTexts) }));
      } catch (error) {
        setErrors({ [group]: getSaveErrorText(group, error, trimmedTexts) });
        break;
      }
    }
    setSaving(false);
  };

  return {
    space,
    selectTab(newTab: string) {
      if (!saving) setTab(newTab); // the name being saved belongs to the current tab
    },
    texts,
    change: (field: keyof AccountTexts, text: string) =>
      setTexts((previous) => ({ ...previous, [field]: text })),
    errors,
    isChanged: changedGroups.length > 0,
    saving,
    save,
  };
}

function pickGroup(group: AccountFieldGroup, texts: AccountTexts): Partial<AccountTexts> {
  if (group === 'name') return { firstName: texts.firstName, lastName: texts.lastName };
  return { [group]: texts[group] };
}

function getSaveErrorText(
  group: AccountFieldGroup,
  error: unknown,
  { firstName, lastName }: AccountTexts,
): string {
  const status = error instanceof ApiError ? error.status : null;
  switch (group) {
    case 'name':
      if (status === 400 && !firstName && !lastName) return 'Введите имя';
      return status === 400
        ? 'Только буквы, цифры и точки — без пробелов внутри имени или фамилии'
        : 'Не удалось сохранить имя — проверьте соединение';
    case 'username':
      if (status === 409) return 'Этот никнейм уже занят — выберите другой';
      return status === 400
        ? 'Никнейм: 6–32 символа, латиница, цифры, _ -'
        : 'Не удалось сохранить никнейм — проверьте соединение';
    case 'birthday': {
      const isTooYoung = status === 400 && (error as ApiError).body?.message === 'BIRTHDAY_MIN_AGE_NOT_MET';
      return isTooYoung ? 'Согласно политике приложения, возраст должен быть не менее 12 лет' : NO_CONNECTION;
    }
    case 'bio':
      return NO_CONNECTION;
  }
}
