import { expect, jest, test } from '@jest/globals';
import { render, screen, userEvent } from '@testing-library/react-native/pure';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { MiniAppLayers } from '@/features/bots/mini-apps/overlay/mini-app-layers';
import type { MiniAppSession } from '@/model/types/bots';
import { useMiniAppStore } from '@/store/mini-app-store';
import { WINDOW_METRICS } from './platform/window-metrics';

jest.mock('react-native-webview', () => ({ WebView: () => null }));

const createSession = (botName: string) =>
  ({
    sessionId: `session of ${botName}`,
    url: 'https://apps.example.com/',
    mode: 'expanded',
    initData: '',
    source: 'keyboard',
    botUserId: botName,
    botName,
    launchScreen: null,
    privacyPolicyUrl: null,
  }) as MiniAppSession;

test('minimised mini apps wait in the bar, and are restored from it', async () => {
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <MiniAppLayers />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
  const { open } = useMiniAppStore.getState();
  open(createSession('Погода'));
  open(createSession('Эхо'));
  const user = userEvent.setup();
  await user.press((await screen.findAllByLabelText('Свернуть')).at(-1)!);
  await user.press(await screen.findByText('Эхо и ещё 1'));
  await user.press(await screen.findByLabelText('Открыть Погода'));
  expect(useMiniAppStore.getState()).toMatchObject({ activeId: 'session of Погода', minimized: false });
  expect(screen.queryByText('Эхо и ещё 1')).toBeNull();
});
