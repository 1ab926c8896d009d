// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import { useDefaultGroups } from './use-default-groups';

const api = vi.hoisted(() => ({ listGroupsForAutoJoinPicker: vi.fn(), setAutoJoinGroups: vi.fn() }));
vi.mock('@/api/spaces-api', () => api);
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));
vi.mock('@/ui/back-button', () => ({ useGoBackIfFocused: () => () => {} }));

const { show } = openPage();
const groups = (...chosen: string[]) =>
  ['tango', 'waltz', 'ballet'].map((id) => ({ id, autoJoinOnSpaceMembership: chosen.includes(id) }));

let page: ReturnType<typeof useDefaultGroups>;
function Page() {
  page = useDefaultGroups('school');
  return null;
}

test('groups selected by another admin in the meantime stay selected', async () => {
  api.listGroupsForAutoJoinPicker
    .mockResolvedValueOnce(groups('tango'))
    .mockResolvedValue(groups('tango', 'waltz'));
  await act(async () => show(createElement(Page)));
  await act(async () => page.toggle(page.options![2]!));
  await act(async () => page.save());
  expect(api.setAutoJoinGroups).toHaveBeenCalledWith('school', ['tango', 'waltz', 'ballet']);
});
