import { beforeEach, expect, jest, test } from '@jest/globals';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react-native/pure';
import { type Component, createRef } from 'react';
import { type LayoutChangeEvent, ScrollView, Text, View, type ViewProps } from 'react-native';
import type { TimelineEntry } from '@/features/chat/timeline/entries';
import { TimelineList } from '@/features/chat/timeline/timeline-list';
import type {
  EntryPosition,
  TimelineListHandle,
  ViewportReport,
} from '@/features/chat/timeline/timeline-list-types';

let mockIsFocused = true;
jest.mock('expo-router', () => ({ useIsFocused: () => mockIsFocused }));

/** The height that the list assumes for a row before it is measured. */
const ROW_HEIGHT = 72;
const createLayoutEvent = (height: number) => ({
  nativeEvent: { layout: { x: 0, y: 0, width: 390, height } },
});
Object.assign(View.prototype, {
  componentDidMount(this: Component<ViewProps>) {
    this.props.onLayout?.(createLayoutEvent(ROW_HEIGHT) as LayoutChangeEvent);
  },
});
const scrollTo = jest.spyOn(ScrollView.prototype as unknown as { scrollTo(to: object): void }, 'scrollTo');

const VIEWPORT_HEIGHT = 700;
const entries = Array.from({ length: 60 }, (_, index) => ({ key: `Сообщение ${index}` }) as TimelineEntry);
/** Includes the padding of the list. */
const CONTENT_HEIGHT = entries.length * ROW_HEIGHT + 24;
let lastReport: ViewportReport;
const handle = createRef<TimelineListHandle>();

const timeline = (start: EntryPosition | null, displayedEntries = entries) => (
  <TimelineList
    ref={handle}
    entries={displayedEntries}
    renderEntry={({ key }) => <Text>{key}</Text>}
    start={start}
    followsEnd
    hasSenders={false}
    coveredTop={0}
    coveredBottom={0}
    panelHeight={0}
    footer={null}
    onReport={(report) => {
      lastReport = report;
    }}
    onScrollPhase={() => {}}
  />
);
const settle = () => act(() => new Promise((done) => setTimeout(done, 500)));
const list = () => screen.root!;
async function openTimeline(start: EntryPosition | null) {
  await render(timeline(start));
  await fireEvent(list(), 'layout', createLayoutEvent(VIEWPORT_HEIGHT));
  await settle();
}
const createScrollEvent = (y: number) => ({
  nativeEvent: {
    contentOffset: { x: 0, y },
    contentSize: { width: 390, height: CONTENT_HEIGHT },
    layoutMeasurement: { width: 390, height: VIEWPORT_HEIGHT },
  },
});
const scroll = (y: number) => fireEvent.scroll(list(), createScrollEvent(y));

beforeEach(cleanup);

test('a chat reopens at the position where the user left it', async () => {
  await openTimeline(null);
  await scroll(2000);
  const [top] = lastReport.visible;
  await cleanup();
  await openTimeline({ key: top!.entry.key, top: top!.top });
  expect(list().props.contentOffset).toEqual({ x: 0, y: 2000 });
});

test('a row that grows above the view while another screen covers the chat does not shift the messages', async () => {
  await openTimeline({ key: 'Сообщение 30', top: 0 });
  const offset = 2172; // message 30 is at the top
  await scroll(offset);
  await settle();
  mockIsFocused = false;
  await screen.rerender(timeline(null));
  let row = screen.getByText('Сообщение 28');
  while (!row.props.onLayout) row = row.parent!;
  const growth = 100;
  await fireEvent(row, 'layout', createLayoutEvent(ROW_HEIGHT + growth));
  await settle();
  scrollTo.mockClear();
  mockIsFocused = true;
  await screen.rerender(timeline(null));
  expect(scrollTo).toHaveBeenLastCalledWith(expect.objectContaining({ y: offset + growth }));
});

test('the list does not scroll during a touch, and goes to the newest message once the user has stopped scrolling', async () => {
  await openTimeline(null);
  const end = CONTENT_HEIGHT - VIEWPORT_HEIGHT;
  await scroll(end);
  await settle();
  await fireEvent(list(), 'scrollBeginDrag', createScrollEvent(end));
  scrollTo.mockClear();
  await scroll(end - 20);
  await screen.rerender(timeline(null, [...entries, { key: 'Новое' } as TimelineEntry]));
  await act(async () => handle.current!.scrollToEnd({ animated: true, yieldsToUser: true }));
  await settle();
  expect(scrollTo).not.toHaveBeenCalled();
  await fireEvent(list(), 'scrollEndDrag', createScrollEvent(end - 20));
  await fireEvent(list(), 'momentumScrollBegin', createScrollEvent(end - 20));
  await fireEvent(list(), 'momentumScrollEnd', createScrollEvent(end - 20));
  await settle();
  expect(scrollTo).toHaveBeenLastCalledWith(expect.objectContaining({ y: end + ROW_HEIGHT }));
});
