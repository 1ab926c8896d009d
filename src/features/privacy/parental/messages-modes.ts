import type { MessagesMode } from '@/model/types/parental';

export const MESSAGES_MODE_LABEL: Record<MessagesMode, string> = {
  EVERYONE: 'Все',
  APPROVAL: 'С одобрения родителя',
  CONTACTS_ONLY: 'Только контакты',
  STRICT: 'Только одобренные',
};

export const MESSAGES_MODE_HINT: Record<MessagesMode, string> = {
  EVERYONE: 'Ребёнку может написать любой — как без родительского контроля.',
  APPROVAL:
    'Без одобрения — только родители и взаимные контакты (в ваших пространствах — все участники). Если пишет кто-то ещё, первое сообщение ждёт вашего решения.',
  CONTACTS_ONLY: 'Только родители, взаимные контакты и те, кого вы уже одобрили. Остальным аккаунт закрыт.',
  STRICT:
    'Без одобрения пишут только родители. Даже контакты ребёнка отправляют запрос, и пока вы не одобрите, сообщение ему не придёт.',
};
