// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import { expect, test, vi } from 'vitest';
import type { SharedMediaEntry } from '@/model/types/groups';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { openPage } from '../../../tests/helpers/page';
import { useMonthBadge } from './month-badge';

vi.mock('@/ui/theme/platform-theme', () => ({}));

const { show } = openPage();

type Content = Parameters<typeof useMonthBadge>[0];
/** 150 of the list have scrolled out of view. */
const content = {
  current: { measureInWindow: (report: (...rect: number[]) => void) => report(0, -150, 300, 300) },
} as unknown as Content;
const ROWS = [
  { key: 'march', createdAt: '2026-03-15T12:00:00Z' },
  { key: 'february', createdAt: '2026-02-15T12:00:00Z' },
  { key: 'january', createdAt: '2026-01-15T12:00:00Z' },
] as SharedMediaEntry[];

function List({ rows }: { rows: SharedMediaEntry[] }) {
  const { badge, trackRow } = useMonthBadge(content, rows);
  useEffect(() => {
    for (const row of ROWS) trackRow(row)({ nativeEvent: { layout: { height: 100 } } } as LayoutChangeEvent);
  }, [trackRow]);
  return badge;
}

const scroll = () =>
  act(async () => useSharedMediaSelection.setState(({ scrollTick }) => ({ scrollTick: scrollTick + 1 })));

test('the month badge ignores deleted items', async () => {
  show(createElement(List, { rows: ROWS }));
  await scroll();
  expect(document.body.textContent).toBe('Февраль 2026');
  show(createElement(List, { rows: ROWS.filter(({ key }) => key !== 'february') }));
  await scroll();
  expect(document.body.textContent).toBe('Январь 2026');
});
