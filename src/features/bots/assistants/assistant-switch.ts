import { useSecretariesStore } from '@/store/secretaries-store';
import type { ActionMenuItem } from '@/ui/action-menu';
import { openSecretaries, saveOrAlert, useSecretariesLoaded } from './assistant-chats';

/**
 * Returns the menu item that pauses or resumes all assistants, or opens the settings to connect the first
 * one.
 */
export function useAssistantSwitch(): ActionMenuItem {
  useSecretariesLoaded();
  const isPaused = useSecretariesStore((state) => state.paused);
  const isConnected = useSecretariesStore(({ rules }) => rules.some(({ botUserId }) => botUserId));
  const isOn = isConnected && !isPaused;
  return {
    icon: 'cpu',
    id: 'assistant',
    isOn,
    label: isOn ? 'Выключить ассистента' : isConnected ? 'Включить ассистента' : 'Подключить ассистента',
    onPress() {
      if (!isConnected) return openSecretaries();
      void saveOrAlert(
        useSecretariesStore.getState().setPaused(!isPaused),
        'Не удалось переключить ассистента',
        'Проверьте подключение и попробуйте ещё раз.',
      );
    },
  };
}
