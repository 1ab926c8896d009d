import { expect, jest, test } from '@jest/globals';
import { act, cleanup, render, screen } from '@testing-library/react-native/pure';
import { LoginScreen } from '@/features/auth/login-screen';
import { NewPasswordForm } from '@/features/auth/new-password-form';

jest.mock('expo-router', () => ({
  useRouter: () => ({}),
  useCanGoBack: () => false,
  Redirect: () => null,
  router: {},
}));
jest.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, bottom: 0, left: 0, right: 0 }),
}));

const NewPassword = () => <NewPasswordForm email="a@example.com" onEmailExpired={() => {}} />;

test.each([
  ['sign-in', LoginScreen, { 'Email или телефон': 'marina_v@example.com', Пароль: 'demo-demo-1' }],
  ['new password', NewPassword, { 'Новый пароль': 'made-up-1', 'Повторите пароль': 'made-up-1' }],
])('the %s form keeps both texts that a password manager fills in at once', async (_, Form, texts) => {
  await render(<Form />);
  // The phone delivers the events of one frame together: nothing is rendered in between.
  await act(async () => {
    const changes = Object.entries(texts).map(([label, text]) => {
      const { onChangeText } = screen.getByLabelText(label).props;
      return () => onChangeText(text);
    });
    for (const change of changes) change();
  });
  for (const [label, text] of Object.entries(texts)) {
    expect(screen.getByLabelText(label).props.value).toBe(text);
  }
  expect(screen.queryByText('Пароли не совпадают')).toBeNull();
  await cleanup();
});
