// @vitest-environment jsdom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { ScheduleMessageSheet } from './schedule-message-sheet';

vi.mock(
  'react-native-reanimated',
  async () => (await import('../../../../tests/helpers/animations')).animations,
);
vi.mock('react-native-worklets', async () => (await import('../../../../tests/helpers/animations')).worklets);
vi.mock('react-native-safe-area-context', () => import('../../../../tests/helpers/safe-area'));
vi.mock('react-native-gesture-handler', async () => ({
  GestureHandlerRootView: (await import('react-native')).View,
}));
vi.mock('react-native-keyboard-controller', async () => ({
  KeyboardAvoidingView: (await import('react-native')).View,
}));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('@/ui/back-press', () => import('@/ui/back-press.web'));
vi.mock('@/ui/modal-window', () => import('@/ui/modal-window.web'));

const { show } = openPage();
const onConfirm = vi.fn();
const MINUTE_MS = 60_000;
const advanceMinutes = (minutes: number) => act(() => vi.advanceTimersByTime(minutes * MINUTE_MS));
const findByText = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('[role=radio], [role=button], button')].find(
    ({ textContent }) => textContent === label,
  );
const click = (label: string) => act(() => findByText(label)!.click());
const getWheel = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!;
const getWheelValues = () =>
  ['День', 'Часы', 'Минуты'].map((name) => getWheel(name).getAttribute('aria-valuetext'));

const openSheet = (initialDate?: Date) =>
  show(createElement(ScheduleMessageSheet, { initialDate, onCancel() {}, onConfirm }));

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 10, 12, 0, 30) });
  onConfirm.mockClear();
});

test('"in 30 minutes" counts from the tap that confirms', () => {
  openSheet();
  click('Через 30 минут');
  advanceMinutes(90);
  expect(getWheelValues()).toEqual(['Сегодня', '14', '00']);
  click('Отправить сегодня в 14:00');
  expect(onConfirm).toHaveBeenCalledWith(new Date(Date.now() + 30 * MINUTE_MS), null);
});

test('a second tap, as after a lost response, requests the same time', () => {
  openSheet();
  click('Отправить сегодня в 12:10');
  advanceMinutes(1);
  click('Отправить сегодня в 12:10');
  const [first, second] = onConfirm.mock.calls;
  expect(second).toEqual(first);
});

test('a fixed time stays selected until it has passed', () => {
  openSheet();
  click('Завтра в 9:00');
  advanceMinutes(13 * 60);
  expect(getWheelValues()).toEqual(['Сегодня', '09', '00']);
  expect(findByText('Отправить сегодня в 09:00')).toBeDefined();
  advanceMinutes(9 * 60);
  expect(findByText('Выберите время в будущем')).toBeDefined();
});

test('the wheels do not turn while they are touched', () => {
  openSheet();
  act(() => void getWheel('Минуты').dispatchEvent(new Event('touchstart', { bubbles: true })));
  advanceMinutes(5);
  expect(getWheelValues()).toEqual(['Сегодня', '12', '10']);
});

test('if the scheduled day has passed, the hours wheel changes the time on the displayed day', () => {
  openSheet(new Date(2026, 5, 9, 12, 30));
  expect(getWheelValues()).toEqual(['Сегодня', '12', '30']);
  const down = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true });
  act(() => void getWheel('Часы').dispatchEvent(down));
  expect(findByText('Отправить сегодня в 13:30')).toBeDefined();
});
