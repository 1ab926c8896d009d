import { pluralWord } from '@/model/plural';
import { ApiError, NO_CONNECTION } from '@/session/request-errors';
import { failureMessage } from '@/store/failure-message';

const GENERIC_TEXT = 'Что-то пошло не так, попробуйте ещё раз';

const HOUR_SECONDS = 3600;
const DAY_SECONDS = 24 * HOUR_SECONDS;
const PHONE_CALL_COOLDOWN_SECONDS = 120;
const EMAIL_CODE_COOLDOWN_SECONDS = 60;

export type AuthErrorContext =
  'login' | 'changePassword' | 'activateInvite' | 'verifyEmail' | 'resetPassword' | 'emailChange';

interface ServerError {
  status: number;
  errorCode: string | null;
  /** In lower case. */
  serverMessage: string;
  retryAfterSeconds: number | null;
}

function parseServerError(error: ApiError): ServerError {
  const body = (error.body ?? {}) as { errorCode?: unknown; message?: unknown; retryAfterSeconds?: unknown };
  const { message } = body;
  return {
    status: error.status,
    errorCode: typeof body.errorCode === 'string' ? body.errorCode : null,
    serverMessage: typeof message === 'string' ? message.toLowerCase() : '',
    retryAfterSeconds: typeof body.retryAfterSeconds === 'number' ? body.retryAfterSeconds : null,
  };
}

/** Matches an error that meets all conditions set. The first matching rule provides the text for the user. */
type Rule = {
  status?: number;
  /** Part of the server's message, in lower case. */
  contains?: string;
  errorCode?: string;
  text: string;
  expired?: Verification[];
};

/** What a new user has to verify; the verification expires on the server. */
type Verification = 'email' | 'phone';

const RULES: Record<AuthErrorContext, Rule[]> = {
  login: [
    { status: 401, text: 'Неверный логин или пароль' },
    { status: 429, text: 'Слишком много попыток — подождите несколько минут' },
    { errorCode: 'ACCOUNT_BANNED', text: 'Аккаунт заблокирован за нарушение правил' },
  ],
  changePassword: [
    { status: 400, text: 'Текущий пароль указан неверно' },
    { status: 401, text: 'Сессия истекла, войдите заново' },
  ],
  activateInvite: [
    { status: 409, contains: 'nickname_taken', text: 'Этот никнейм уже занят — выберите другой' },
    { status: 409, contains: 'phone_taken', text: 'Этот номер телефона уже используется другим аккаунтом' },
    { status: 409, text: 'Пользователь с таким email уже зарегистрирован' },
    {
      status: 400,
      contains: 'phone_not_verified',
      text: 'Подтвердите номер телефона звонком',
      expired: ['phone'],
    },
    {
      status: 400,
      contains: 'email_not_verified',
      text: 'Подтверждение email устарело — запросите новый код',
      expired: ['email'],
    },
    { status: 400, contains: 'invalid_phone', text: 'Проверьте номер телефона' },
    {
      status: 400,
      contains: 'birthday_min_age',
      text: 'Регистрация доступна с 14 лет — младше аккаунт создаёт родитель',
    },
    { status: 400, contains: 'birthday_required', text: 'Укажите дату рождения' },
    { status: 400, contains: 'invalid birthday', text: 'Проверьте дату рождения' },
    { status: 400, contains: 'passwordconfirmation', text: 'Пароли не совпадают' },
    { status: 400, contains: 'username', text: 'Никнейм: 6–32 символа, латиница, цифры, _ -' },
    {
      status: 400,
      contains: 'expired',
      text: 'Код подтверждения истёк — отправьте новый',
      expired: ['email', 'phone'], // the server does not say which one expired
    },
    { status: 400, text: 'Не удалось завершить регистрацию — проверьте введённые данные' },
  ],
  verifyEmail: [
    { status: 400, contains: 'expired', text: 'Код истёк — отправьте новый' },
    { status: 400, contains: 'too many attempts', text: 'Слишком много попыток — отправьте новый код' },
    { status: 400, contains: 'no verification code', text: 'Сначала отправьте код на этот email' },
    { status: 400, text: 'Неверный код — проверьте цифры из письма' },
  ],
  resetPassword: [
    { status: 404, text: 'Аккаунт с таким email не найден' },
    { status: 400, text: 'Подтверждение email устарело — запросите новый код' },
  ],
  emailChange: [
    { status: 409, text: 'Этот email уже занят другим аккаунтом' },
    { status: 400, contains: 'email_unchanged', text: 'Это уже ваш текущий email' },
    { status: 400, contains: 'expired', text: 'Код истёк — запросите новый' },
    { status: 400, contains: 'too many attempts', text: 'Слишком много попыток — запросите новый код' },
    { status: 400, contains: 'no email change', text: 'Сначала запросите код на новый email' },
    { status: 400, text: 'Неверный код — проверьте цифры из письма' },
  ],
};

function findRule(error: unknown, context: AuthErrorContext): Rule | undefined {
  if (!(error instanceof ApiError)) return { text: failureMessage(error, NO_CONNECTION) };
  const serverError = parseServerError(error);
  return RULES[context].find(
    ({ status, contains, errorCode }) =>
      (status === undefined || status === serverError.status) &&
      (contains === undefined || serverError.serverMessage.includes(contains)) &&
      (errorCode === undefined || errorCode === serverError.errorCode),
  );
}

export const getAuthErrorMessage = (error: unknown, context: AuthErrorContext): string =>
  findRule(error, context)?.text ?? GENERIC_TEXT;

/** Returns what has to be verified again before the user can register. */
export const getExpiredVerifications = (error: unknown): Verification[] =>
  findRule(error, 'activateInvite')?.expired ?? [];

export interface PhoneErrorInfo {
  message: string;
  retryAfterSeconds?: number;
  /** The request must not be offered again. */
  blocked?: boolean;
}

export function getPhoneErrorInfo(error: unknown, context: 'call' | 'verify'): PhoneErrorInfo {
  if (!(error instanceof ApiError)) return { message: NO_CONNECTION };
  const { status, errorCode, serverMessage, retryAfterSeconds } = parseServerError(error);
  switch (errorCode) {
    case 'PHONE_CALL_COOLDOWN':
      return {
        message: 'Повторный звонок пока недоступен — подождите',
        retryAfterSeconds: retryAfterSeconds ?? PHONE_CALL_COOLDOWN_SECONDS,
      };
    case 'PHONE_BLOCKED':
      return { message: 'Этот номер заблокирован из-за множества неподтверждённых запросов', blocked: true };
    case 'IP_BLOCKED':
      return retryAfterSeconds
        ? { message: 'Слишком много неподтверждённых запросов с вашего адреса', retryAfterSeconds }
        : { message: 'Запросы с вашего адреса заблокированы', blocked: true };
    case 'PHONE_TAKEN':
      return { message: 'Этот номер телефона уже используется другим аккаунтом' };
    case 'PHONE_CHANGE_COOLDOWN':
      return {
        message: `Номер можно менять не чаще раза в месяц. Сменить его можно будет через ${formatDays((retryAfterSeconds ?? 0) / DAY_SECONDS)}`,
        blocked: true,
      };
    case 'PHONE_ALREADY_VERIFIED':
      return { message: 'Этот номер уже подтверждён' };
    case 'PHONE_PROVIDER_ERROR':
    case 'PHONE_PROVIDER_UNAVAILABLE':
      return { message: 'Не удалось совершить звонок — попробуйте позже' };
  }
  if (status === 400 || status === 409) {
    if (serverMessage.includes('invalid_phone')) return { message: 'Проверьте номер телефона' };
    if (context === 'verify' && serverMessage.includes('expired')) {
      return { message: 'Время на звонок вышло — начните подтверждение ещё раз' };
    }
    if (context === 'verify' && serverMessage.includes('no verification call')) {
      return { message: 'Сначала нажмите «Подтвердить»' };
    }
  }
  return { message: GENERIC_TEXT };
}

/** Returns the message for a device that is too new to end other sessions, or null for any other error. */
export function getRevokeLockedMessage(error: unknown): string | null {
  if (!(error instanceof ApiError)) return null;
  const { errorCode, retryAfterSeconds } = parseServerError(error);
  if (errorCode !== 'NEW_DEVICE_REVOKE_LOCKED') return null;
  const hours = Math.max(1, Math.ceil((retryAfterSeconds ?? 0) / HOUR_SECONDS));
  const remaining = hours >= 24 ? formatDays(hours / 24) : `${hours} ч`;
  return (
    'С нового устройства нельзя завершать другие сеансы первые 3 дня после входа. ' +
    `Осталось ${remaining}. Завершить сеансы можно с другого вашего устройства.`
  );
}

/** Returns the wait before another email code can be requested, or null for any other error. */
export function getEmailCooldownSeconds(error: unknown): number | null {
  if (!(error instanceof ApiError) || error.status !== 429) return null;
  const { errorCode, retryAfterSeconds } = parseServerError(error);
  return errorCode === 'EMAIL_CODE_COOLDOWN' ? (retryAfterSeconds ?? EMAIL_CODE_COOLDOWN_SECONDS) : null;
}

function formatDays(count: number): string {
  const wholeDays = Math.max(1, Math.ceil(count));
  return `${wholeDays} ${pluralWord(wholeDays, 'день', 'дня', 'дней')}`;
}
