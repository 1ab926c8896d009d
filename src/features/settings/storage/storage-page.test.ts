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

async function click(label: string) {
  const controls = [...document.querySelectorAll<HTMLElement>('[role=radio], [role=button], button')];
  await act(async () => controls.find(({ textContent }) => textContent === label)!.click());
}
/** Waits until the assertions pass. */
const waitUntil = (check: () => void) =>
  vi.waitFor(async () => {
    await act(async () => {});
    check();
  });
const isConfirming = () => document.body.textContent!.includes('Удалить с устройства 3,0 МБ?');

test('a limit that would delete files needs a confirmation with their size; any other applies immediately', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  await (await openStoredFile('attachments/film')).write(0, new Uint8Array(3 * 1024 * 1024));
  vi.setSystemTime(Date.now() + 5 * 86_400_000);
  show(createElement(StoragePage));
  await click('1 неделя');
  await waitUntil(() => expect(getStorageSettings().maxAgeDays).toBe(7));

  await click('3 дня');
  await waitUntil(() => expect(isConfirming()).toBe(true));
  await click('Отмена');
  await waitUntil(() => expect(isConfirming()).toBe(false));
  expect([getStorageSettings().maxAgeDays, findStoredFile('attachments/film') !== null]).toEqual([7, true]);
  await click('3 дня');
  await waitUntil(() => expect(isConfirming()).toBe(true));
  await click('Удалить');
  await waitUntil(() =>
    expect([getStorageSettings().maxAgeDays, findStoredFile('attachments/film')]).toEqual([3, null]),
  );
  vi.useRealTimers();
});
