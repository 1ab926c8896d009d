import { expect, jest, test } from '@jest/globals';
import { fireEvent, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { EmojiPicker } from '@/features/emoji/panel/emoji-picker';

const layout = (width: number) => ({ nativeEvent: { layout: { x: 0, y: 0, width, height: 300 } } });

test('the panel has a list under each tab, and an emoji is chosen', async () => {
  const onSelect = jest.fn();
  await render(<EmojiPicker onSelect={onSelect} onSelectGif={() => {}} onSelectSticker={() => {}} />);
  const user = userEvent.setup();
  for (const view of screen.container.queryAll(({ props }) => Boolean(props.onLayout))) {
    await fireEvent(view, 'layout', layout(392));
  }
  await user.press(await screen.findByLabelText('😀'));
  expect(onSelect).toHaveBeenCalledWith('😀');

  await user.press(screen.getByText('GIF'));
  await screen.findByPlaceholderText('Поиск GIF');
  await user.press(screen.getByText('Стикеры'));
  await screen.findByText('Создать');
  await waitFor(() => expect(screen.queryByPlaceholderText('Поиск GIF')).toBeNull());
});
