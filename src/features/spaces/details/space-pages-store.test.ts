import { beforeEach, expect, test, vi } from 'vitest';
import type { Space, SpaceMember } from '@/model/types/spaces';
import { ApiError } from '@/session/api-client';
import { useConnectionStore } from '@/store/connection-store';

const api = vi.hoisted(() => ({ getSpace: vi.fn(), getSpaceMembers: vi.fn() }));
vi.mock('@/api/spaces-api', () => api);
const applySpaceVisibilityLocally = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('@/store/conversation-list-store', () => ({ applySpaceVisibilityLocally }));
vi.mock('@/api/space-invites-api', () => ({ listMySpaceJoinRequests: async () => [] }));

const { useSpacesStore } = await import('@/store/spaces-store');
const { useSpacePagesStore, retainSpacePage } = await import('./space-pages-store');
const store = useSpacePagesStore.getState;
const member = (userId: string) => ({ userId }) as SpaceMember;
const shownIds = () => store().pages.studio?.members.map(({ userId }) => userId);

let responders: ((members: SpaceMember[]) => void)[];
let closePage: () => void;

beforeEach(() => {
  responders = [];
  applySpaceVisibilityLocally.mockClear();
  api.getSpace.mockReset().mockResolvedValue({ id: 'studio' });
  api.getSpaceMembers
    .mockReset()
    .mockImplementation(() => new Promise((resolve) => responders.push(resolve)));
  useSpacesStore.setState({ spaces: [{ id: 'studio' } as Space] });
  store().forget('studio');
  closePage = retainSpacePage('studio');
  return () => closePage();
});

test('of two concurrent loads the one started last wins, whichever responds first', async () => {
  const loads = [store().load('studio'), store().load('studio')];
  responders[1]!([member('new')]);
  await loads[1];
  responders[0]!([member('old')]);
  await loads[0];
  expect(shownIds()).toEqual(['new']);
});

test('a load does not undo a change that was made while it was running', async () => {
  const first = store().load('studio');
  responders[0]!([member('anna'), member('igor')]);
  await first;

  const stale = store().load('studio');
  await store().change('studio', async () =>
    store().updatePage('studio', () => ({ members: [member('anna')] })),
  );
  responders[1]!([member('anna'), member('igor')]);
  await stale;
  expect(shownIds()).toEqual(['anna']);

  // The discarded load runs again after the change.
  responders[2]!([member('anna'), member('vera')]);
  await vi.waitFor(() => expect(shownIds()).toEqual(['anna', 'vera']));
});

test.each([
  ['a rejected request clears the page', new ApiError(404, null), true, 'failed', false],
  ['a server error keeps the page', new ApiError(500, null), true, 'failed', true],
  ['a lost connection keeps the page', new TypeError('Network request failed'), false, 'offline', true],
])('%s', async (_, error, isOnline, failure, isShown) => {
  const first = store().load('studio');
  responders[0]!([member('anna')]);
  await first;
  useConnectionStore.setState({ isOnline });
  api.getSpace.mockRejectedValue(error);
  await store().load('studio');
  expect(store().failures.studio).toBe(failure);
  expect('studio' in store().pages).toBe(isShown);
  expect(applySpaceVisibilityLocally).toHaveBeenCalledTimes(isShown ? 0 : 1);
});

test('a closed page reopens immediately, until its space has been removed from the device', async () => {
  const load = store().load('studio');
  responders[0]!([member('anna')]);
  await load;
  const late = store().load('studio');
  closePage();
  responders[1]!([member('vera')]);
  await late; // its response is discarded, because the page is closed
  expect(shownIds()).toEqual(['anna']);
  useSpacesStore.setState({ spaces: [] });
  expect(store().pages).toEqual({});
});
