// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useVisibilityOverview } from './use-visibility-overview';

const getSpaceVisibility = vi.hoisted(() => vi.fn());
vi.mock('@/api/space-visibility-api', () => ({ getSpaceVisibility }));
vi.mock('@/store/spaces-store', () => ({
  useSpacesStore: { getState: () => ({ refresh: async () => true }) },
}));
vi.mock('../space-visibility', () => ({ isHiddenSpacesRevealed: () => false }));
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const { show } = openPage();
const phoneHides = (...hiddenSpaceIds: string[]) => ({
  revealed: false,
  devices: [{ id: 'phone', hiddenSpaceIds }],
});
let visibility: ReturnType<typeof useVisibilityOverview>;

function HiddenSpaceIds() {
  visibility = useVisibilityOverview();
  return visibility.overview?.devices[0]?.hiddenSpaceIds.join();
}

test('a space that was just hidden is not shown again by an older response', async () => {
  const olderResponse = Promise.withResolvers<object>();
  getSpaceVisibility.mockResolvedValueOnce(phoneHides()).mockReturnValueOnce(olderResponse.promise);
  getSpaceVisibility.mockResolvedValue(phoneHides('work'));
  await act(async () => show(createElement(HiddenSpaceIds)));
  await act(async () => void visibility.reload());
  act(() => visibility.apply([{ deviceId: 'phone', hiddenSpaceIds: ['work'] }]));
  await act(async () => olderResponse.resolve(phoneHides()));
  expect(document.body.textContent).toBe('work');
});
