import { expect, jest, test } from '@jest/globals';
import { act, render } from '@testing-library/react-native/pure';
import type { ReactNode, Ref } from 'react';
import { TimelineList } from '@/features/chat/timeline/timeline-list';

const VIEWPORT_HEIGHT = 700;
const COMPOSER_HEIGHT = 60;
const KEYBOARD_HEIGHT = 300;
const mockNative = {
  scrollOffset: 0,
  contentHeight: 0,
  wasScrolledElsewhere: false,
  finishOpening() {},
  scrollTo(offset: number) {
    this.scrollOffset = Math.max(0, Math.min(offset, this.contentHeight - VIEWPORT_HEIGHT));
  },
};

interface MockListProps {
  contentContainerStyle: { paddingBottom: number };
  onLoad?(): void;
  ref: Ref<unknown>;
}

/**
 * Behaves like Android's list: it scrolls immediately, as far as its content reaches, and lays out new
 * content in the next frame. After opening, it takes a few frames to scroll to its end, and stays where it is
 * if something else has scrolled it by then.
 */
function MockList({ contentContainerStyle, onLoad, ref }: MockListProps): ReactNode {
  const { useEffect, useImperativeHandle, useLayoutEffect } = require('react') as typeof import('react');
  const { paddingBottom } = contentContainerStyle;
  useImperativeHandle(ref, () => ({
    getState: () => ({ scroll: mockNative.scrollOffset }),
    scrollToOffset: ({ offset }: { offset: number }) => {
      mockNative.wasScrolledElsewhere = true;
      mockNative.scrollTo(offset);
    },
  }));
  useEffect(() => {
    mockNative.finishOpening = () => {
      if (!mockNative.wasScrolledElsewhere) mockNative.scrollTo(Number.POSITIVE_INFINITY);
      onLoad?.();
    };
  });
  useLayoutEffect(() => {
    setTimeout(() => {
      mockNative.contentHeight = 2000 + paddingBottom;
      mockNative.scrollTo(mockNative.scrollOffset);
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
      panelHeight={0}
      footer={null}
      onReport={noop}
      onScrollPhase={noop}
    />
  );
  const settle = () => act(() => new Promise((done) => setTimeout(done, 100)));
  const { rerender } = await render(timeline(0));
  await rerender(timeline(COMPOSER_HEIGHT));
  await settle();
  mockNative.finishOpening();
  const endOffset = mockNative.contentHeight - VIEWPORT_HEIGHT;
  expect(mockNative.scrollOffset).toBe(endOffset);

  await rerender(timeline(COMPOSER_HEIGHT + KEYBOARD_HEIGHT));
  await settle();
  expect(mockNative.scrollOffset).toBe(endOffset + KEYBOARD_HEIGHT);

  await rerender(timeline(COMPOSER_HEIGHT));
  await settle();
  expect(mockNative.scrollOffset).toBe(endOffset);
});
