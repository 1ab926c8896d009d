import { useSecretariesStore } from '@/store/secretaries-store';
import type { ActionMenuItem } from '@/ui/action-menu';
import { openSecretaries, saveOrTell, useSecretariesLoaded } from './assistant-chats';

/** The row of a menu that stops all assistants and lets them go on, or leads to where the first one is chosen. */
export function useAssistantSwitch(): ActionMenuItem {
  useSecretariesLoaded();
  const paused = useSecretariesStore((state) => state.paused);
  const isConnected = useSecretariesStore(({ rules }) => rules.some(({ botUserId }) => botUserId));
  const isOn = isConnected && !paused;
  return {
    icon: 'cpu',
    id: 'assistant',
    isOn,
    label: isOn ? 'Выключить ассистента' : isConnected ? 'Включить ассистента' : 'Подключить ассистента',
    onPress() {
      if (!isConnected) return openSecretaries();
      void saveOrTell(
        useSecretariesStore.getState().setPaused(!paused),
        'Не удалось переключить ассистента',
        'Проверьте подключение и попробуйте ещё раз.',
      );
    },
  };
}
