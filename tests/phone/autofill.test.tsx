import { expect, jest, test } from '@jest/globals';
import { act, render, screen } from '@testing-library/react-native/pure';
import { LoginScreen } from '@/features/auth/login-screen';

jest.mock('expo-router', () => ({
  useRouter: () => ({}),
  useCanGoBack: () => false,
  Redirect: () => null,
  router: {},
}));
jest.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, bottom: 0, left: 0, right: 0 }),
}));

test('a password manager fills in both fields within one frame', async () => {
  await render(<LoginScreen />);
  const texts = { 'Email или телефон': 'marina_v@example.com', Пароль: 'demo-demo-1' };
  // As the phone hands over the events of one frame: nothing is drawn in between.
  await act(async () => {
    const fields = Object.entries(texts).map(([label, text]) => ({
      field: screen.getByLabelText(label),
      text,
    }));
    for (const { field, text } of fields) {
      field.props.onChange?.({ nativeEvent: { text, eventCount: 1, target: 1 } });
      if (!field.props.onChange) field.props.onChangeText(text);
    }
  });
  for (const [label, text] of Object.entries(texts))
    expect(screen.getByLabelText(label).props.value).toBe(text);
});
