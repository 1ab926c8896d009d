import { expect, test } from '@jest/globals';
import { act, fireEvent, render, screen } from '@testing-library/react-native/pure';
import { Dimensions, Text } from 'react-native';
import { EmailSection } from '@/features/auth/email-section';
import { PhoneSection } from '@/features/auth/phone-section';
import { PasswordSection } from '@/features/privacy/password-section';
import type { SessionUser } from '@/model/types/session';
import { useBackPress } from '@/ui/back-press';
import { useWideLayout } from '@/ui/freeze-layout';
import { useAllowLandscapeWhileMounted } from '@/ui/orientation';

const rotate = (width: number, height: number) =>
  act(async () => Dimensions.set({ window: { width, height, scale: 1, fontScale: 1 } }));

function VideoScreen() {
  useAllowLandscapeWhileMounted();
  useBackPress(true, () => {});
  return null;
}

const ResponsiveLayout = ({ isVideoOpen }: { isVideoOpen: boolean }) => (
  <>
    <Text>{useWideLayout() ? 'list and chat' : 'chat'}</Text>
    {isVideoOpen ? <VideoScreen /> : null}
  </>
);

test('screens below a video keep their layout until the phone is upright again', async () => {
  await rotate(390, 844);
  await render(<ResponsiveLayout isVideoOpen />);
  await rotate(844, 390);
  expect(screen.getByText('chat')).toBeTruthy();
  await screen.rerender(<ResponsiveLayout isVideoOpen={false} />);
  await act(async () => {});
  expect(screen.getByText('chat')).toBeTruthy();
  await rotate(390, 844);
  await rotate(844, 390);
  expect(screen.getByText('list and chat')).toBeTruthy();
});

test.each([
  ['Email', <EmailSection key="email" email="anna@example.com" />],
  ['Не указан', <PhoneSection key="phone" user={{} as SessionUser} />],
  ['Новый пароль', <PasswordSection key="password" />],
])('rotating the phone does not change the layout while «%s» has unsaved text', async (field, form) => {
  await rotate(390, 844);
  await render(
    <>
      <ResponsiveLayout isVideoOpen={false} />
      {form}
    </>,
  );
  const type = (text: string) => fireEvent.changeText(screen.getByPlaceholderText(field), text);
  const savedText = screen.getByPlaceholderText(field).props.value;
  await type('+7 900 000-00-01');
  await rotate(844, 390);
  expect(screen.getByText('chat')).toBeTruthy();
  await type(savedText);
  await act(async () => {});
  expect(screen.getByText('list and chat')).toBeTruthy();
});
