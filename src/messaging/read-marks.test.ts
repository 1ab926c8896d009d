import { expect, test, vi } from 'vitest';
import { ApiError, apiClient, TimeoutError } from '@/session/api-client';
import { advanceOwnReadMarks } from '@/storage/messages';
import { signInNewUser } from '@/storage/test-fixtures';
import { sendReadMarks } from './read-marks';

test.each([new ApiError(500), new ApiError(504), new TimeoutError(20_000)])(
  'a chat whose read mark always fails with "%s" does not hold up the others',
  async (failure) => {
    signInNewUser();
    vi.useFakeTimers({ toFake: ['setTimeout'] }); // nothing is sent again automatically
    const sentChats: string[] = [];
    vi.spyOn(apiClient, 'post').mockImplementation(async (path: string) => {
      if (path.includes('broken')) throw failure;
      sentChats.push(path.split('/')[2]!);
      return {} as never;
    });
    const chats = ['broken1', 'broken2', 'intact'];
    const marks = chats.map((conversationId) => ({ conversationId, sequence: '5' }));
    await advanceOwnReadMarks(marks, { isSent: false });
    for (let attempt = 0; attempt < 3; attempt++) await sendReadMarks();
    expect(sentChats).toEqual(['intact']);
  },
);
