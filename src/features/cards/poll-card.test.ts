// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';
import { PollCard } from './poll-card';

vi.mock('@/ui/theme/platform-theme', () => ({}));
vi.mock('./poll-option-row', () => ({
  PollOptionRow: ({ hasResults, onPress }: { hasResults: boolean; onPress(): void }) =>
    createElement('li', { onClick: onPress }, hasResults && 'result'),
}));

const { show } = openPage();
const options = [{ text: 'Озеро' }, { text: 'Горы' }];
const poll = { question: 'Куда?', description: null, multiple: true, showVoters: false, options };

function showPoll(mine: number[]) {
  const results = { votes: [[], []], totalVoters: 0, totalVotes: 0, closed: false, mine };
  show(
    createElement(PollCard, { poll, results, own: false, disabled: false, onVote() {}, onOpenVoters() {} }),
  );
}

test.each([
  ['shows the results if the vote came from another device', false],
  ['can still be voted in if the vote was sent from here and only partly arrived', true],
])('a poll with two ticked options, one of them voted for, %s', (_, isSent) => {
  showPoll([]);
  const rows = document.querySelectorAll('li');
  for (const row of rows) act(() => row.click());
  if (isSent) act(() => document.querySelector<HTMLElement>('[role=button]')!.click());
  showPoll([0]);
  expect(rows[0]!.textContent).toBe(isSent ? '' : 'result');
});
