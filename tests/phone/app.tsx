import { afterAll, jest } from '@jest/globals';
import { cleanup, configure, render, screen, userEvent } from '@testing-library/react-native/pure';
import type { ComponentType } from 'react';
import { AppRegistry } from 'react-native';
import { useAuthStore } from '@/store/auth-store';

export const user = userEvent.setup();

// What is looked for may wait for the server, and for keys to be derived.
configure({ asyncUtilTimeout: 15_000 });

/** Starts the app as the phone does: by its entry file, which registers what is to be drawn. Once a file. */
export async function startApp() {
  const registered = jest.spyOn(AppRegistry, 'registerComponent');
  require('../../index');
  const App = registered.mock.lastCall![1]() as ComponentType;
  await render(<App />);
}

export async function signIn(email: string, password: string) {
  await user.type(await screen.findByLabelText('Email или телефон'), email);
  await user.type(screen.getByLabelText('Пароль'), password);
  await user.press(screen.getByText('Войти'));
}

afterAll(async () => {
  await useAuthStore.getState().logout();
  await cleanup();
});
