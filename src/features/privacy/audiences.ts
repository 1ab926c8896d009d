import type { PrivacyAudience, PrivacyField } from '@/model/types/people';

export const AUDIENCES: readonly { value: PrivacyAudience; label: string }[] = [
  { value: 'EVERYONE', label: 'Все' },
  { value: 'CONTACTS', label: 'Контакты' },
  { value: 'NOBODY', label: 'Никто' },
];

export interface PrivacyRule {
  field: PrivacyField;
  title: string;
  explanation: string;
  /** In a child's account, only the parents can change it. */
  isParental?: boolean;
}

export const PROFILE_AND_CONTACT_RULES: readonly PrivacyRule[] = [
  {
    field: 'lastSeen',
    title: 'Время захода',
    explanation: 'Кто видит, когда вы были в сети в последний раз.',
  },
  {
    field: 'profilePhoto',
    title: 'Фотография профиля',
    explanation: 'Кто видит вашу фотографию профиля.',
  },
  {
    field: 'phone',
    title: 'Номер телефона',
    explanation: 'Кто видит ваш номер телефона в вашем профиле.',
    isParental: true,
  },
  {
    field: 'birthday',
    title: 'День рождения',
    explanation: 'Кто видит вашу дату рождения в профиле.',
    isParental: true,
  },
  {
    field: 'messages',
    title: 'Сообщения',
    explanation: 'Кто может писать вам первым в личные сообщения.',
    isParental: true,
  },
  { field: 'calls', title: 'Звонки', explanation: 'Кто может вам звонить.', isParental: true },
  {
    field: 'groupInvites',
    title: 'Приглашения в группы',
    explanation: 'Кто может приглашать вас в группы.',
    isParental: true,
  },
  {
    field: 'spaceInvites',
    title: 'Приглашения в пространства',
    explanation: 'Кто может приглашать вас в пространства.',
    isParental: true,
  },
];

export const SEARCH_RULES: readonly PrivacyRule[] = [
  {
    field: 'foundByEmail',
    title: 'По email',
    explanation: 'Кто может найти вас, введя ваш email в поиске.',
  },
  {
    field: 'foundByUsername',
    title: 'По никнейму',
    explanation: 'Кто может найти вас, введя ваш никнейм в поиске.',
  },
  {
    field: 'foundByPhone',
    title: 'По номеру телефона',
    explanation: 'Кто может найти вас, введя ваш номер телефона в поиске.',
  },
];
