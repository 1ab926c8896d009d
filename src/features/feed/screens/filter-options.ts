import type { FeedSourceKind } from '@/model/types/feed';

interface FilterOption {
  kind: FeedSourceKind;
  label: string;
  hint: string;
}

export const FEED_FILTER_OPTIONS: FilterOption[] = [
  { kind: 'contacts', label: 'Люди', hint: 'Записи контактов и пространств' },
  { kind: 'group', label: 'Чаты', hint: 'Сообщения из групп, добавленные в ленту' },
  { kind: 'channel', label: 'Каналы', hint: 'Посты каналов' },
  { kind: 'bot', label: 'Боты', hint: 'Сообщения ботов' },
  { kind: 'system', label: 'Уведомления', hint: 'Системные: входы, обновления' },
];
