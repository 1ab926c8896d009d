import { beforeEach, expect, test, vi } from 'vitest';
import { chat } from '@/storage/test-fixtures';
import { useAppLockStore } from '@/store/app-lock-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { startShareTargetSync } from './share-targets';

const system = vi.hoisted(() => ({ setShareTargets: vi.fn(), clearShareTargets: vi.fn() }));
vi.mock('@/platform/share-intent', () => ({ supportsShareTargets: true, ...system }));

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('the system gets the eight latest chats that have a name and accept messages, and none behind the decoy PIN', () => {
  const chats = Array.from({ length: 10 }, (_, day) =>
    chat({
      conversationId: `${day}`,
      type: 'group',
      title: day === 8 ? ' ' : `Группа ${day}`,
      lastMessageAt: `2026-01-1${day}T10:00:00.000Z`,
    }),
  );
  const stop = startShareTargetSync();
  useConversationListStore.setState({ conversations: chats.slice(0, 5) });
  vi.advanceTimersByTime(1000);
  const readOnly = chat({
    type: 'group',
    isChannel: true,
    myRole: 'MEMBER',
    title: 'Новости',
    lastMessageAt: '2026-01-20T10:00:00.000Z',
  });
  useConversationListStore.setState({ conversations: [chat({ type: 'system' }), readOnly, ...chats] });
  vi.advanceTimersByTime(1400); // the second change has restarted the delay of 1.5 s
  expect(system.setShareTargets).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  expect(system.setShareTargets).toHaveBeenCalledTimes(1);
  const targets: { id: string }[] = system.setShareTargets.mock.lastCall![0];
  expect(targets.map(({ id }) => id)).toEqual(['9', '7', '6', '5', '4', '3', '2', '1']);
  expect(targets[0]).toEqual({ id: '9', label: 'Группа 9', color: expect.stringMatching(/^#[0-9a-f]{6}$/i) });

  useAppLockStore.getState().enterDecoyMode();
  vi.advanceTimersByTime(1500);
  expect(system.setShareTargets).toHaveBeenCalledTimes(1);
  expect(system.clearShareTargets).toHaveBeenCalled();
  stop();
});
