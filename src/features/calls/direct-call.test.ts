import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { upsertLocalConversation } from '@/storage/conversations';
import { chat } from '@/storage/test-records';
import { startDirectCall } from './direct-call';

const startCall = vi.hoisted(() => vi.fn());
vi.mock('./call-service', () => ({ startCall }));
vi.mock('expo-router', () => ({}));

test('a call goes through the chat that there is, also when it lies in the archive of a space', async () => {
  setActiveAccountScope('me');
  await upsertLocalConversation(
    chat({ type: 'direct', participantId: 'boris', spaceId: 'studio', archived: true }),
  );
  await startDirectCall({ id: 'boris', name: 'Борис' }, 'AUDIO');
  expect(startCall).toHaveBeenCalledWith('chat', expect.objectContaining({ id: 'boris' }), 'AUDIO');
});
