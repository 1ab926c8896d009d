import { ApiError, NO_CONNECTION } from '@/session/request-errors';

type Operation =
  'createDirect' | 'createGroup' | 'addMember' | 'removeMember' | 'changeRole' | 'setTag' | 'channelUsername';

/** By error code or HTTP status. Codes take precedence. */
const TEXTS: Record<Operation, Record<string | number, string>> = {
  createDirect: { 400: 'Нельзя создать чат с самим собой', 404: 'Пользователь не найден' },
  createGroup: {
    BOT_ACCESS_CLOSED: 'Доступ к боту закрыт',
    404: 'Один или несколько участников не найдены',
    409: 'Этот ник уже занят',
  },
  addMember: {
    E2E_MEMBER_NOT_READY:
      'Чат защищён сквозным шифрованием — пусть пользователь обновит приложение, и его можно будет добавить',
    E2E_BOT_NOT_SUPPORTED: 'Боты пока не могут участвовать в чатах со сквозным шифрованием',
    BOT_ACCESS_CLOSED: 'Доступ к боту закрыт',
    400: 'Это не групповой чат',
    403: 'Добавлять участников может только владелец или админ',
    404: 'Чат или пользователь не найдены',
    409: 'Пользователь уже в группе',
  },
  removeMember: {
    400: 'Сначала назначьте администратора — он станет новым владельцем группы после вашего выхода',
    403: 'Удалять участников может только владелец или админ',
    404: 'Чат или участник не найдены',
  },
  changeRole: {
    400: 'Нельзя изменить свою собственную роль',
    403: 'Изменять роли участников может только владелец или админ, роль владельца изменить нельзя',
    404: 'Чат или участник не найдены',
  },
  setTag: { 403: 'Назначать тег может только владелец или админ', 404: 'Чат или участник не найдены' },
  channelUsername: {
    400: 'Ник: от 4 до 32 символов, латиница, цифры, _ и -',
    403: 'Менять ник может только владелец или админ канала',
    409: 'Этот ник уже занят',
  },
};

/** Returns the message to show after a chat operation failed. */
export function getConversationErrorMessage(error: unknown, operation: Operation): string {
  if (!(error instanceof ApiError)) return NO_CONNECTION;
  const texts = TEXTS[operation];
  const code = error.body?.message;
  const byCode = typeof code === 'string' && Object.hasOwn(texts, code) ? texts[code] : undefined;
  return byCode ?? texts[error.status] ?? 'Что-то пошло не так, попробуйте ещё раз';
}
