// @vitest-environment jsdom
import { act, createElement, Fragment, type ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { getStorageSettings } from '@/messaging/attachments/storage-settings';
import { findStoredFile, openStoredFile } from '@/platform/stored-files';
import { openPage } from '../../../../tests/helpers/page';
import { StoragePage } from './storage-page';

interface Frame {
  overlay?: ReactNode;
  children: ReactNode;
}

vi.mock('react-native', () => import('react-native-web' as string));
vi.mock('@expo/vector-icons/Feather', () => ({ default: () => null }));
vi.mock('@/ui/settings-page', () => ({
  SettingsPage: ({ overlay, children }: Frame) => createElement(Fragment, null, overlay, children),
  SettingsSection: ({ children }: Frame) => children,
}));
vi.mock('@/ui/settings-row', () => ({ SettingsRow: () => null }));
vi.mock('@/ui/drag-area', () => ({ DragArea: () => null }));
vi.mock('@/ui/layer', () => ({ Layer: ({ children }: Frame) => children }));
vi.mock('@/ui/pop-in', () => ({ PopIn: ({ children }: Frame) => children }));
vi.mock('@/ui/wide-layout', () => ({ createSettingsRoute: () => null }));
vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('./usage-card', () => ({ UsageCard: () => null }));
vi.mock('./usage-donut', () => ({ UsageDonut: () => null }));

const { show } = openPage();

async function press(label: string) {
  const labelled = [...document.querySelectorAll<HTMLElement>('[role=radio], [role=button], button')];
  await act(async () => labelled.find(({ textContent }) => textContent === label)!.click());
}
/** The device may take a while to react to a press. */
const untilSo = (check: () => void) =>
  vi.waitFor(async () => {
    await act(async () => {});
    check();
  });
const asks = () => document.body.textContent!.includes('Удалить с устройства 3,0 МБ?');

test('a limit that would delete files asks first and shows their size; one that deletes nothing applies immediately', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  await (await openStoredFile('attachments/film')).write(0, new Uint8Array(3 * 1024 * 1024));
  vi.setSystemTime(Date.now() + 5 * 86_400_000);
  show(createElement(StoragePage));
  await press('1 неделя');
  await untilSo(() => expect(getStorageSettings().maxAgeDays).toBe(7));

  await press('3 дня');
  await untilSo(() => expect(asks()).toBe(true));
  await press('Отмена');
  await untilSo(() => expect(asks()).toBe(false));
  expect([getStorageSettings().maxAgeDays, findStoredFile('attachments/film') !== null]).toEqual([7, true]);
  await press('3 дня');
  await untilSo(() => expect(asks()).toBe(true));
  await press('Удалить');
  await untilSo(() =>
    expect([getStorageSettings().maxAgeDays, findStoredFile('attachments/film')]).toEqual([3, null]),
  );
  vi.useRealTimers();
});
