import { beforeEach, expect, test, vi } from 'vitest';
import type { SpaceMember } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useConnectionStore } from '@/store/connection-store';

const api = vi.hoisted(() => ({ getSpace: vi.fn(), getSpaceMembers: vi.fn() }));
vi.mock('@/api/spaces-api', () => api);
vi.mock('@/api/space-invites-api', () => ({ listMySpaceJoinRequests: async () => [] }));
vi.mock('@/store/spaces-store', () => ({
  resolveSpaceDisplayName: async () => 'Студия',
  resolveSpaceDescription: async () => null,
}));

const { useSpacePagesStore, viewSpacePage } = await import('./space-pages-store');
const store = useSpacePagesStore.getState;
const member = (userId: string) => ({ userId }) as SpaceMember;
const shownIds = () => store().pages.studio?.members.map(({ userId }) => userId);

let answers: ((members: SpaceMember[]) => void)[];

beforeEach(() => {
  answers = [];
  api.getSpace.mockReset().mockResolvedValue({ id: 'studio' });
  api.getSpaceMembers.mockReset().mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  store().forget('studio');
});

test('of two loads the one begun last counts, whichever is answered first', async () => {
  const loads = [store().load('studio'), store().load('studio')];
  answers[1]!([member('new')]);
  await loads[1];
  answers[0]!([member('old')]);
  await loads[0];
  expect(shownIds()).toEqual(['new']);
});

test('a load does not undo a change that was made while it ran', async () => {
  const first = store().load('studio');
  answers[0]!([member('anna'), member('igor')]);
  await first;

  const stale = store().load('studio');
  await store().change('studio', async () => store().put('studio', () => ({ members: [member('anna')] })));
  answers[1]!([member('anna'), member('igor')]);
  await stale;
  expect(shownIds()).toEqual(['anna']);

  // The load that gave way runs after the change.
  answers[2]!([member('anna'), member('vera')]);
  await vi.waitFor(() => expect(shownIds()).toEqual(['anna', 'vera']));
});

test.each([
  ['a refusal', new ApiError(404, null), true, 'refused'],
  ['a broken server', new ApiError(500, null), true, 'failed'],
  ['no network', new TypeError('Network request failed'), false, 'offline'],
])('%s is told apart', async (_, error, isOnline, failure) => {
  useConnectionStore.setState({ isOnline });
  api.getSpace.mockRejectedValue(error);
  await store().load('studio');
  expect(store().failures.studio).toBe(failure);
});

test('a page is forgotten with the last of its screens, and a late answer does not bring it back', async () => {
  const [closePage, closeList] = [viewSpacePage('studio'), viewSpacePage('studio')];
  const load = store().load('studio');
  answers[0]!([member('anna')]);
  await load;
  closeList();
  expect(shownIds()).toEqual(['anna']);
  const late = store().load('studio');
  closePage();
  answers[1]!([member('anna')]);
  await late;
  expect(store().pages).toEqual({});
});
