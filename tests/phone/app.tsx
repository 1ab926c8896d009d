import { jest } from '@jest/globals';
import { act, cleanup, render, screen, userEvent } from '@testing-library/react-native/pure';
import type { ComponentType } from 'react';
import { AppRegistry } from 'react-native';
import { disconnectPresenceSocket } from '@/session/realtime';
import './platform/async-timeout'; // again, for an app that starts a second time

export { screen };

const userEvents = userEvent.setup();
/** Delays rendering until a press has ended. On a busy machine, it would otherwise become a long press. */
const press: typeof userEvents.press = (target) =>
  act(() => {
    const pressed = userEvents.press(target);
    Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true }); // the press has just turned it off
    return pressed;
  });
export const user: typeof userEvents = { ...userEvents, press };

/** Starts the app like the phone does, through its entry file, which registers the root component. */
export async function startApp() {
  require('./platform/layout');
  const registerComponent = jest.spyOn(AppRegistry, 'registerComponent');
  require('../../index');
  const App = registerComponent.mock.lastCall![1]() as ComponentType;
  await render(<App />);
}

/** Stops everything that is running. What the app has stored is kept for the next start. */
export async function stopApp() {
  await cleanup();
  disconnectPresenceSocket();
}

export async function signIn(email: string, password: string) {
  await user.type(await screen.findByLabelText('Email или телефон'), email);
  await user.type(screen.getByLabelText('Пароль'), password);
  await user.press(screen.getByText('Войти'));
}
