import { getActiveAccountScope } from '@/core/account-scope';
import { autoDeleteNoticeText } from './auto-delete-labels';
import { describeCallNotice } from './calls';
import type { SystemNoticePayload } from './types/messages';

const NOTICE_TEXTS = new Map([
  ['ADDED_TO_GROUP', 'Вас добавили в группу'],
  ['REMOVED_FROM_GROUP', 'Вас удалили из группы'],
  ['ROLE_CHANGED', 'Роль участника изменена'],
  ['GROUP_METADATA_UPDATED', 'Название группы изменено'],
  ['INVITE_ACCEPTED', 'Пользователь зарегистрировался по вашему приглашению'],
  ['DEVICE_REGISTERED', 'Зарегистрировано новое устройство'],
  ['KEYS_UPDATED', 'Ключи безопасности обновлены'],
  ['SECURE_MESSAGING_ACTIVATED', 'Защищённые сообщения активированы'],
  ['SPACE_JOIN_REQUEST', 'Приглашение в пространство'],
  ['BOT_ACCESS_GRANTED', 'Вам открыли доступ к боту'],
  ['REPORT_DECIDED', 'Ваша жалоба рассмотрена'],
  ['PARENTAL_APPROVAL_REQUEST', 'Запрос родительского контроля'],
  ['PARENTAL_APPROVAL_DECIDED', 'Родитель ответил на запрос'],
  ['PARENTAL_LINKED', 'Аккаунт под родительским контролем'],
  ['PARENTAL_GUARDIAN_ADDED', 'С вами поделились родительским контролем'],
  ['PARENTAL_RELEASED', 'Родительский контроль снят'],
  ['APP_UPDATE_RELEASED', 'Вышла новая версия приложения'],
]);

export function getSystemNoticeText(payload: SystemNoticePayload): string {
  if (payload.type === 'AUTO_DELETE_CHANGED') return autoDeleteNoticeText(payload, getActiveAccountScope());
  if (payload.type === 'CALL') return describeCallNotice(payload, getActiveAccountScope()).text;
  return payload.message || NOTICE_TEXTS.get(payload.type) || 'Новое системное уведомление';
}
