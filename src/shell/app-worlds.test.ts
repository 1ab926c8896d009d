import { expect, test, vi } from 'vitest';
import { openAccountStores } from '@/core/account-store';
import { openReportSheet, useReportStore } from '@/features/people/report-store';
import { appAlert, useAppAlertStore } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useWidePaneStore } from '@/store/layout-store';
import { openDecoyWorld, openRealWorld } from './app-worlds';

const router = vi.hoisted(() => ({ canDismiss: () => true, dismissAll: vi.fn(), replace: vi.fn() }));
vi.mock('expo-router', () => ({ router }));

test('nothing that was open with one PIN is there with the other', async () => {
  const chats = () => useConversationListStore.getState().conversations;
  const close = openAccountStores();
  useWidePaneStore.getState().select('real-chat');
  useWidePaneStore.getState().setListFolder('archived');
  useHiddenChatsStore.setState({ revealed: true });
  appAlert('Удалить чат с Анной?');
  openReportSheet('user', { userId: 'anna' } as never);

  await openDecoyWorld();

  expect(useWidePaneStore.getState()).toMatchObject({ chatId: null, page: null, listFolder: null });
  expect(useHiddenChatsStore.getState().revealed).toBe(false);
  expect(useAppAlertStore.getState().queue).toEqual([]);
  expect(useReportStore.getState().request).toBeNull();
  expect(router.dismissAll).toHaveBeenCalled();
  expect(router.replace).toHaveBeenCalledWith('/chats');
  expect(chats().length).toBeGreaterThan(0);

  await openRealWorld();
  expect(chats()).toEqual([]);
  close();
});
