import type { CallRingtones } from '@/session/native-push';

export const BRAND_RINGTONE = 'Фирменный';
export const SYSTEM_RINGTONE = 'Как в системе';

/** How the module names a sound that the user has added. */
export const customRingtone = (id: string) => `custom:${id}`;

/** One that is gone, or that this version does not know, leaves the app's own. */
export function ringtoneName({ selected, custom }: CallRingtones): string {
  if (selected === 'system') return SYSTEM_RINGTONE;
  return custom.find(({ id }) => customRingtone(id) === selected)?.name || BRAND_RINGTONE;
}

const IMPORT_ERRORS = new Map<unknown, string>([
  ['TOO_LARGE', 'Файл больше 50 МБ'],
  ['TOO_LONG', 'Мелодия длиннее 15 минут'],
  ['NOT_AUDIO', 'Это не аудиофайл'],
]);

export const ringtoneImportError = (reason: unknown): string =>
  IMPORT_ERRORS.get((reason as { code?: unknown } | null)?.code) ?? 'Не удалось прочитать файл';
