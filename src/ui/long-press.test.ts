// @ts-expect-error It comes without types.
import PressResponder from 'react-native-web/dist/modules/usePressEvents/PressResponder';
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.useRealTimers());

const event = { persist() {}, nativeEvent: { type: 'mousedown', pageX: 0, pageY: 0 } };

test('a press that ended while the page was busy is not a long press', () => {
  vi.useFakeTimers();
  const onLongPress = vi.fn();
  const press = new PressResponder({ onLongPress }).getEventHandlers();
  const pressBusyPage = () => {
    press.onResponderGrant(event);
    const busyUntil = performance.now() + 3000;
    vi.spyOn(performance, 'now').mockReturnValue(busyUntil);
    vi.advanceTimersByTime(500);
    vi.mocked(performance.now).mockRestore();
  };
  pressBusyPage();
  press.onResponderRelease(event);
  vi.advanceTimersByTime(1000);
  expect(onLongPress).not.toHaveBeenCalled();

  pressBusyPage();
  vi.advanceTimersByTime(3000);
  expect(onLongPress).toHaveBeenCalledOnce();
});

test('a long press during which the page was busy still counts as one when it ends', () => {
  vi.useFakeTimers();
  const onLongPress = vi.fn();
  const press = new PressResponder({ onLongPress }).getEventHandlers();
  const preventDefault = vi.fn();
  const hold = (durationMs: number) => {
    press.onResponderGrant({ ...event, timeStamp: 0 });
    press.onResponderRelease({ ...event, timeStamp: durationMs, preventDefault });
  };
  hold(300);
  expect(onLongPress).not.toHaveBeenCalled();
  hold(700);
  expect(onLongPress).toHaveBeenCalledOnce();
  expect(preventDefault).toHaveBeenCalledOnce();
});
