import { firstGraphemes } from '@/model/graphemes';
import type { AudioRoute, CallPeer } from '@/model/types/calls';
import type { CallState } from '@/store/call-store';
import type { GlyphName } from '@/ui/glyphs';

const DEFAULT_END_TEXT = 'Звонок завершён';
const END_TEXTS: Record<string, string> = {
  CANCELLED: 'Звонок отменён',
  DECLINED: 'Вызов отклонён',
  MISSED: 'Нет ответа',
  BUSY: 'Абонент занят',
  UNREACHABLE: 'Абонент недоступен',
  FAILED: 'Не удалось соединить',
  ANSWERED_ELSEWHERE: 'Отвечено на другом устройстве',
  ANSWERED_IN_OTHER_TAB: 'Отвечено в другой вкладке',
};

export const AUDIO_ROUTES: Record<AudioRoute, { label: string; icon: GlyphName }> = {
  SPEAKER: { label: 'Динамик', icon: 'volume-2' },
  EARPIECE: { label: 'Телефон', icon: 'smartphone' },
  WIRED_HEADSET: { label: 'Наушники', icon: 'headphones' },
  BLUETOOTH: { label: 'Bluetooth', icon: 'bluetooth' },
};

/** Formats the duration of a call as "02:05"; an hour is "60:00". `now` may be earlier than `connectedAt`. */
export function formatCallTime(connectedAt: number, now: number): string {
  const seconds = Math.max(0, Math.floor((now - connectedAt) / 1000));
  const pad = (value: number) => String(value).padStart(2, '0');
  return `${pad(Math.floor(seconds / 60))}:${pad(seconds % 60)}`;
}

/** Returns the text under the other person's name. */
export function formatCallStatus(
  { phase, media, endReason, connectedAt }: Pick<CallState, 'phase' | 'media' | 'endReason' | 'connectedAt'>,
  now: number,
): string {
  switch (phase) {
    case 'idle':
      return '';
    case 'incoming':
      return media === 'VIDEO' ? 'Входящий видеозвонок' : 'Входящий аудиозвонок';
    case 'connecting':
      return 'Запрос…';
    case 'outgoing':
      return 'Вызов…';
    case 'active':
      return connectedAt === null ? 'Соединение…' : formatCallTime(connectedAt, now);
    case 'reconnecting':
      return 'Переподключение…';
    case 'ended':
      if (endReason === 'FAILED' && connectedAt !== null) {
        return 'Проблемы со связью, не удалось переподключиться. Попробуйте позвонить ещё раз';
      }
      return END_TEXTS[endReason ?? ''] ?? DEFAULT_END_TEXT;
  }
}

export function formatMinimizedCall(
  { phase, peer, connectedAt }: Pick<CallState, 'phase' | 'peer' | 'connectedAt'>,
  now: number,
): string {
  const pendingText = phase === 'reconnecting' ? 'Переподключение…' : 'Соединение…';
  const time = connectedAt === null ? pendingText : formatCallTime(connectedAt, now);
  return `${peer?.name || 'Вернуться к звонку'} · ${time}`;
}

/** Returns the first two letters of the name, shown when there is no photo. */
export const getAvatarLetters = (peer: CallPeer | null): string =>
  firstGraphemes(peer?.name.trim() || '?', 2).toUpperCase();
