import type { CallRingtones } from '@/session/native-push';

export const BRAND_RINGTONE = 'Фирменный';
export const SYSTEM_RINGTONE = 'Как в системе';

/** Returns the native module's id of a ringtone added by the user. */
export const getCustomRingtoneId = (id: string) => `custom:${id}`;

/** Falls back to the app's own ringtone if the selected one was removed or is unknown to this version. */
export function getRingtoneName({ selected, custom }: CallRingtones): string {
  if (selected === 'system') return SYSTEM_RINGTONE;
  return custom.find(({ id }) => getCustomRingtoneId(id) === selected)?.name || BRAND_RINGTONE;
}

const IMPORT_ERRORS = new Map<unknown, string>([
  ['TOO_LARGE', 'Файл больше 50 МБ'],
  ['TOO_LONG', 'Мелодия длиннее 15 минут'],
  ['NOT_AUDIO', 'Это не аудиофайл'],
]);

export const getRingtoneImportError = (reason: unknown): string =>
  IMPORT_ERRORS.get((reason as { code?: unknown } | null)?.code) ?? 'Не удалось прочитать файл';
