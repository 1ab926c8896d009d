/** The server enforces all parental control rules; this module only reads and changes them. */
import { parseApproval, parseChild, parseChildSettings, parseParentalStatus } from '@/model/parsers/parental';
import { parseAll, parseOne } from '@/model/parsers/parser';
import type {
  ChildRegistration,
  ChildSettings,
  ParentalApproval,
  ParentalChild,
  ParentalStatus,
} from '@/model/types/parental';
import { ApiError, AUTH, AUTH_IDEMPOTENT, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';

/** Returns null for an account without parental control. */
export async function getParentalMe(): Promise<ParentalStatus | null> {
  try {
    return parseOne(await apiClient.get('/parental/me', AUTH), parseParentalStatus);
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}

export async function listChildren(): Promise<{ children: ParentalChild[]; linkExistingEnabled: boolean }> {
  const response = await apiClient.get<{ children: unknown; linkExistingEnabled?: unknown }>(
    '/parental/children',
    AUTH,
  );
  return {
    children: parseAll(response.children, parseChild),
    linkExistingEnabled: response.linkExistingEnabled === true,
  };
}

export async function getChild(childId: string): Promise<ParentalChild> {
  const { child } = await apiClient.get<{ child: unknown }>(apiPath`/parental/children/${childId}`, AUTH);
  return parseOne(child, parseChild);
}

/**
 * Requires a confirmed email and phone number. Safe to retry: the server rejects a repeated request
 * because the child already exists.
 */
export async function registerChild(registration: ChildRegistration): Promise<ParentalChild> {
  const { child } = await apiClient.post<{ child: unknown }>(
    '/parental/children/register',
    registration,
    AUTH_IDEMPOTENT,
  );
  return parseOne(child, parseChild);
}

export async function requestLinkCode(email: string): Promise<void> {
  await apiClient.post('/parental/children/link/request-code', { email }, AUTH);
}

export async function linkExistingChild(email: string, code: string): Promise<ParentalChild> {
  const { child } = await apiClient.post<{ child: unknown }>(
    '/parental/children/link',
    { email, code },
    AUTH,
  );
  return parseOne(child, parseChild);
}

export async function updateChildSettings(
  childId: string,
  changes: Partial<ChildSettings>,
): Promise<ChildSettings> {
  const path = apiPath`/parental/children/${childId}/settings`;
  const { settings } = await apiClient.patch<{ settings: unknown }>(path, changes, AUTH);
  return parseOne(settings, parseChildSettings);
}

/** Includes approvals that have already been decided. */
export async function listApprovals(childId: string): Promise<ParentalApproval[]> {
  const path = apiPath`/parental/children/${childId}/approvals`;
  const { approvals } = await apiClient.get<{ approvals: unknown }>(path, AUTH);
  return parseAll(approvals, parseApproval);
}

export async function decideApproval(requestId: string, approve: boolean): Promise<void> {
  const path = approve
    ? apiPath`/parental/approvals/${requestId}/approve`
    : apiPath`/parental/approvals/${requestId}/decline`;
  await apiClient.post(path, {}, AUTH_IDEMPOTENT);
}

/** `userId` is the approved person. */
export async function revokeApproval(childId: string, userId: string): Promise<void> {
  await ensureDeleted(apiPath`/parental/children/${childId}/approvals/${userId}`, AUTH);
}

export async function addGuardians(childId: string, userIds: string[]): Promise<void> {
  await apiClient.post(apiPath`/parental/children/${childId}/guardians`, { userIds }, AUTH_IDEMPOTENT);
}

export async function removeGuardian(childId: string, userId: string): Promise<void> {
  await ensureDeleted(apiPath`/parental/children/${childId}/guardians/${userId}`, AUTH);
}

/** Ends parental control for all parents of the child. */
export async function unlinkChild(childId: string): Promise<void> {
  await ensureDeleted(apiPath`/parental/children/${childId}`, AUTH);
}

/** Lower-case fragments of the server's response. The first match wins. */
const ERROR_TEXTS = [
  ['email_taken', 'Этот email уже зарегистрирован'],
  ['nickname_taken', 'Этот никнейм уже занят — выберите другой'],
  ['phone_taken', 'Этот номер телефона уже используется'],
  ['phone_not_verified', 'Подтвердите номер телефона звонком'],
  ['email_not_verified', 'Подтвердите почту кодом из письма'],
  ['child_too_old', 'Родительский контроль — только для детей младше 18 лет'],
  ['already_under_control', 'Этот аккаунт уже под родительским контролем'],
  ['child_is_guardian', 'Этот аккаунт сам управляет родительским контролем'],
  ['cannot_link_self', 'Нельзя привязать свой аккаунт'],
  ['user_not_found', 'Аккаунт с таким email не найден'],
  ['birthday_required', 'Укажите дату рождения'],
  ['invalid birthday', 'Проверьте дату рождения'],
  ['invalid verification code', 'Неверный код — проверьте цифры из письма'],
  ['expired', 'Код истёк — отправьте новый'],
  ['too many attempts', 'Слишком много попыток — отправьте новый код'],
  ['email_code_cooldown', 'Письмо уже отправлено — подождите минуту'],
  ['username', 'Никнейм: 6–32 символа, латиница, цифры, _ -'],
] as const;

export function getParentalErrorMessage(error: unknown, fallback: string): string {
  if (!(error instanceof ApiError)) return fallback;
  const { errorCode = '', message = '' } = error.body ?? {};
  const errorText = `${errorCode} ${JSON.stringify(message)}`.toLowerCase();
  return ERROR_TEXTS.find(([fragment]) => errorText.includes(fragment))?.[1] ?? fallback;
}
