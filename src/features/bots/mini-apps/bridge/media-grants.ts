import { createAccountStore } from '@/core/account-store';
import type { MiniAppBridgeContext } from './context';

export type MediaKind = 'camera' | 'microphone';

/** Permissions granted since the app started, by bot id, as "<origin> <kind>". */
export const useMediaGrantsStore = createAccountStore<Record<string, string[]>>(() => ({}));

export async function requestMediaAccess(
  { session: { botUserId, botName }, showPopup }: MiniAppBridgeContext,
  origin: string,
  kinds: MediaKind[],
): Promise<boolean> {
  const requestedGrants = kinds.map((kind) => `${origin} ${kind}`);
  const granted = () => useMediaGrantsStore.getState()[botUserId] ?? [];
  if (requestedGrants.every((entry) => granted().includes(entry))) return true;

  const [access, use] =
    kinds.length > 1
      ? ['камере и микрофону', 'камерой и микрофоном']
      : kinds[0] === 'camera'
        ? ['камере', 'камерой']
        : ['микрофону', 'микрофоном'];
  const choice = await showPopup(
    `Разрешить «${botName}» доступ к ${access}?`,
    `Мини-приложение «${botName}» сможет пользоваться ${use} вашего устройства, пока оно открыто.`,
    [
      { id: 'deny', type: 'default', text: 'Не разрешать' },
      { id: 'allow', type: 'default', text: 'Разрешить' },
    ],
  );
  if (choice !== 'allow') return false;
  useMediaGrantsStore.setState({ [botUserId]: [...new Set([...granted(), ...requestedGrants])] });
  return true;
}
