import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '@/session/api-client';
import { useInvitationsStore } from './invitations-store';

const fetchRequest = vi.hoisted(() => vi.fn());
vi.mock('@/api/space-invites-api', () => ({ getSpaceJoinRequest: fetchRequest }));
vi.mock('./invited-space', () => ({ getInvitedSpaceName: async () => 'Велоклуб' }));

const statusShown = () => useInvitationsStore.getState().byId.r?.request.status;
const { load, setStatus } = useInvitationsStore.getState();

beforeEach(async () => {
  fetchRequest.mockResolvedValue({ id: 'r', status: 'PENDING' });
  await load('r');
});

test('an answer given while the card is reloading is kept', async () => {
  const loading = load('r');
  setStatus('r', 'ACCEPTED');
  await loading;
  expect(statusShown()).toBe('ACCEPTED');
});

test.each([
  ['the card stays while offline', new TypeError('offline'), 'PENDING'],
  ['the card stays while the server limits requests', new ApiError(429), 'PENDING'],
  ['the card stays while the token cannot be refreshed', new ApiError(401), 'PENDING'],
  ['the card disappears when the server rejects the request', new ApiError(404), undefined],
])('%s', async (_, failure, status) => {
  fetchRequest.mockRejectedValue(failure);
  await expect(load('r')).rejects.toBe(failure);
  expect(statusShown()).toBe(status);
});
