import { expect, jest, test } from '@jest/globals';
import { act, render } from '@testing-library/react-native/pure';
import type { ReactNode, Ref } from 'react';
import { TimelineList } from '@/features/chat/timeline/timeline-list';

const HEIGHT = 700;
const mockNative = {
  scroll: 0,
  content: 0,
  isSentElsewhere: false,
  arrive() {},
  scrollTo(offset: number) {
    this.scroll = Math.max(0, Math.min(offset, this.content - HEIGHT));
  },
};

interface MockListProps {
  contentContainerStyle: { paddingBottom: number };
  onLoad?(): void;
  ref: Ref<unknown>;
}

/**
 * Behaves like Android's list: it scrolls immediately, as far as its content reaches, and lays out new
 * content in the next frame. At first it takes a few frames to reach its end, and gives up if it is scrolled
 * elsewhere.
 */
function MockList({ contentContainerStyle, onLoad, ref }: MockListProps): ReactNode {
  const { useEffect, useImperativeHandle, useLayoutEffect } = require('react') as typeof import('react');
  const { paddingBottom } = contentContainerStyle;
  useImperativeHandle(ref, () => ({
    getState: () => ({ scroll: mockNative.scroll }),
    scrollToOffset: ({ offset }: { offset: number }) => {
      mockNative.isSentElsewhere = true;
      mockNative.scrollTo(offset);
    },
  }));
  useEffect(() => {
    mockNative.arrive = () => {
      if (!mockNative.isSentElsewhere) mockNative.scrollTo(Number.POSITIVE_INFINITY);
      onLoad?.();
    };
  });
  useLayoutEffect(() => {
    setTimeout(() => {
      mockNative.content = 2000 + paddingBottom;
      mockNative.scrollTo(mockNative.scroll);
    });
  }, [paddingBottom]);
  return null;
}
jest.mock('@legendapp/list/react-native', () => ({ LegendList: MockList }));
jest.mock('expo-router', () => ({ useIsFocused: () => true }));

test('the newest message stays above the keyboard', async () => {
  const noop = () => {};
  const timeline = (coveredBottom: number) => (
    <TimelineList
      entries={[]}
      renderEntry={() => null}
      start={null}
      followsEnd
      hasSenders={false}
      coveredTop={0}
      coveredBottom={coveredBottom}
      footer={null}
      onReport={noop}
      onScrollPhase={noop}
    />
  );
  const settle = () => act(() => new Promise((done) => setTimeout(done, 100)));
  const { rerender } = await render(timeline(0));
  await rerender(timeline(60));
  await settle();
  mockNative.arrive();
  const before = mockNative.content - HEIGHT;
  expect(mockNative.scroll).toBe(before);

  await rerender(timeline(360));
  await settle();
  expect(mockNative.scroll).toBe(before + 300);

  await rerender(timeline(60));
  await settle();
  expect(mockNative.scroll).toBe(before);
});
