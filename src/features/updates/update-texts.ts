const MONTHS = ['янв', 'фев', 'мар', 'апр', 'мая', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'];
const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;

export function formatUpdateSize(bytes: number): string {
  if (bytes >= MEGABYTE) return `${Math.round(bytes / MEGABYTE)} МБ`;
  return `${Math.max(1, Math.round(bytes / KILOBYTE))} КБ`;
}

/** Returns null for an invalid date. */
export function formatUpdateDate(text: string | null): string | null {
  const date = new Date(text ?? '');
  if (Number.isNaN(date.getTime())) return null;
  return `${date.getDate()} ${MONTHS[date.getMonth()]} ${date.getFullYear()}`;
}

export function explainUpdate(isRequired: boolean, reason: string | null): string {
  if (!isRequired)
    return 'Вышла новая версия с исправлениями и улучшениями. Обновитесь, чтобы ничего не пропустить.';
  if (reason !== 'CHAT_APP_OUTDATED') {
    return 'Эта версия больше не поддерживается. Обновите приложение, чтобы продолжить.';
  }
  return 'Эта версия не поддерживает новые чаты: сообщения теперь защищены сквозным шифрованием. Обновите приложение, чтобы продолжить переписку.';
}
