import { expect, jest, test } from '@jest/globals';
import { act, fireEvent, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import * as gifs from '@/api/gifs-api';
import { EmojiPicker } from '@/features/emoji/panel/emoji-picker';
import { GifPicker } from '@/features/emoji/panel/gif-picker';

const createLayoutEvent = (width: number) => ({
  nativeEvent: { layout: { x: 0, y: 0, width, height: 300 } },
});
const setLayoutWidth = async (width: number) => {
  for (const view of screen.container.queryAll(({ props }) => Boolean(props.onLayout))) {
    await fireEvent(view, 'layout', createLayoutEvent(width));
  }
};

test('each tab of the panel has a list, and an emoji can be selected', async () => {
  const onSelect = jest.fn();
  await render(<EmojiPicker onSelect={onSelect} onSelectGif={() => {}} onSelectSticker={() => {}} />);
  const user = userEvent.setup();
  await setLayoutWidth(392);
  await user.press(await screen.findByLabelText('😀'));
  expect(onSelect).toHaveBeenCalledWith('😀');

  await user.press(screen.getByText('GIF'));
  await screen.findByPlaceholderText('Поиск GIF');
  await user.press(screen.getByText('Стикеры'));
  await screen.findByText('Создать');
  await waitFor(() => expect(screen.queryByPlaceholderText('Поиск GIF')).toBeNull());
});

test('a wide window loads more GIFs until it is full, or until nothing new arrives', async () => {
  const createPage = (title: string, next: string | null) => ({
    results: [
      { id: title, title, url: 'https://gifs/1', previewUrl: 'https://gifs/1', width: 100, height: 100 },
    ],
    next,
  });
  const fetchGifs = jest.spyOn(gifs, 'fetchGifs');
  fetchGifs.mockImplementation(async (_query, pos) => {
    const hasMore = fetchGifs.mock.calls.length < 9; // otherwise a faulty picker would load forever
    return createPage(pos ? 'Пока' : 'Привет', hasMore ? 'more' : null);
  });
  const panel = { onSelect() {}, onScrollY() {}, onScrollTouch() {}, onScrollRelease() {} };
  await render(<GifPicker {...panel} onSearchFocusChange={() => {}} />);
  await setLayoutWidth(1200);
  await screen.findByLabelText('Привет');
  await screen.findByLabelText('Пока');
  await act(async () => {});
  expect(fetchGifs).toHaveBeenCalledTimes(3); // the third page repeats the second
});
