import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { upsertLocalConversation } from '@/storage/conversations';
import { chat } from '@/storage/test-fixtures';
import { startDirectCall } from './direct-call';

const startCall = vi.hoisted(() => vi.fn());
vi.mock('./call-service', () => ({ startCall }));
vi.mock('expo-router', () => ({}));

test('a call uses the existing direct chat, even one archived in a space', async () => {
  setActiveAccountScope('me');
  await upsertLocalConversation(
    chat({ type: 'direct', participantId: 'boris', spaceId: 'studio', archived: true }),
  );
  await startDirectCall({ id: 'boris', name: 'Борис' }, 'AUDIO');
  expect(startCall).toHaveBeenCalledWith('chat', expect.objectContaining({ id: 'boris' }), 'AUDIO');
});
