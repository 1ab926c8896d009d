import { beforeEach, expect, test, vi } from 'vitest';
import { openAccountStores } from '@/core/account-store';
import { openReportSheet, useReportStore } from '@/features/people/report-store';
import { setAppStateForTest } from '@/platform/app-state.node';
import { setAppLockChange } from '@/session/secure-vault';
import { appAlert, useAppAlertStore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { openDecoyChats, openRealChats, subscribeToOtherTabs } from './switch-decoy-mode';

const router = vi.hoisted(() => ({ canDismiss: () => true, dismissAll: vi.fn(), replace: vi.fn() }));
vi.mock('expo-router', () => ({ router }));

beforeEach(() => void router.replace.mockClear());

test('nothing that was open with one PIN is visible with the other', async () => {
  const chats = () => useConversationListStore.getState().conversations;
  const close = openAccountStores();
  useWidePaneStore.getState().select('real-chat');
  useWidePaneStore.getState().setListFolder('archived');
  useHiddenChatsStore.setState({ revealed: true });
  appAlert('Удалить чат с Анной?');
  openReportSheet('user', { userId: 'anna' } as never);

  await openDecoyChats();

  expect(useWidePaneStore.getState()).toMatchObject({ chatId: null, page: null, listFolder: null });
  expect(useHiddenChatsStore.getState().revealed).toBe(false);
  expect(useAppAlertStore.getState().queue).toEqual([]);
  expect(useReportStore.getState().request).toBeNull();
  expect(router.dismissAll).toHaveBeenCalled();
  expect(router.replace).toHaveBeenCalledWith('/chats');
  await vi.waitFor(() => expect(chats().length).toBeGreaterThan(0));

  await openRealChats();
  expect(chats()).toEqual([]);
  close();
});

test('a suspended tab catches up with what the others have unlocked and locked', async () => {
  const getLock = useAppLockStore.getState;
  await getLock().setPin('1234', '9876');
  await getLock().bootstrap();
  await openRealChats();
  const stop = subscribeToOtherTabs();
  router.replace.mockClear();
  const steps = [
    { locked: true, decoyMode: false, closeCount: 0 },
    { locked: false, decoyMode: true, closeCount: 1 },
    { locked: true, decoyMode: true, closeCount: 1 },
    { locked: false, decoyMode: false, closeCount: 2 },
  ];
  for (const { closeCount, ...change } of steps) {
    await setAppLockChange({ ...change, changedAt: getLock().changedAt + 1 });
    setAppStateForTest('active');
    await vi.waitFor(() => expect(getLock()).toMatchObject(change));
    expect(router.replace).toHaveBeenCalledTimes(closeCount);
  }
  stop();
});
