import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';

const saveReplyKeyboards = vi.hoisted(() => vi.fn(async (_json: string) => {}));
vi.mock('@/storage/ui-state', () => ({ getSavedReplyKeyboards: async () => null, saveReplyKeyboards }));

const { useReplyKeyboardStore } = await import('./reply-keyboard-store');

const keyboard = { rows: [[{ text: 'Да', webApp: null }]], resize: true, oneTime: false, placeholder: null };
const remember: ReturnType<typeof useReplyKeyboardStore.getState>['rememberReplyKeyboard'] = (...change) =>
  useReplyKeyboardStore.getState().rememberReplyKeyboard(...change);

beforeEach(() => {
  vi.useFakeTimers();
  setActiveAccountScope('anna');
});
afterEach(() => {
  setActiveAccountScope(null);
  vi.useRealTimers();
});

test('changes are saved once, after the last one, and never for the next user', () => {
  remember('chat', { key: '1', keyboard });
  vi.advanceTimersByTime(1000);
  remember('chat', { key: '2', keyboard });
  remember('other', null);
  vi.advanceTimersByTime(1499);
  expect(saveReplyKeyboards).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(saveReplyKeyboards.mock.calls).toEqual([[JSON.stringify({ chat: { key: '2', keyboard } })]]);
  remember('chat', { key: '2', keyboard });
  vi.advanceTimersByTime(2000);
  remember('chat', null);
  setActiveAccountScope('boris');
  vi.advanceTimersByTime(2000);
  expect(saveReplyKeyboards).toHaveBeenCalledTimes(1);
  expect(useReplyKeyboardStore.getState().byChat).toEqual({});
});
