import { createAccountStore } from '@/core/account-store';
import type { MiniAppBridgeContext } from './context';

export type MediaKind = 'camera' | 'microphone';

const DEVICE_NAMES = {
  camera: { dative: 'камере', instrumental: 'камерой' },
  microphone: { dative: 'микрофону', instrumental: 'микрофоном' },
} satisfies Record<MediaKind, object>;

/** Permissions granted since the app started, by bot id, as "<origin> <kind>". */
export const useMediaGrantsStore = createAccountStore<Record<string, string[]>>(() => ({}));

/** Returns whether pages from `origin` may use the devices. Asks the user unless they have already agreed. */
export async function requestMediaAccess(
  { session: { botUserId, botName }, showPopup }: MiniAppBridgeContext,
  origin: string,
  kinds: MediaKind[],
): Promise<boolean> {
  const requestedGrants = kinds.map((kind) => `${origin} ${kind}`);
  const getGrants = () => useMediaGrantsStore.getState()[botUserId] ?? [];
  if (requestedGrants.every((entry) => getGrants().includes(entry))) return true;

  const listDevices = (grammaticalCase: 'dative' | 'instrumental') =>
    kinds.map((kind) => DEVICE_NAMES[kind][grammaticalCase]).join(' и ');
  const choice = await showPopup(
    `Разрешить «${botName}» доступ к ${listDevices('dative')}?`,
    `Мини-приложение «${botName}» сможет пользоваться ${listDevices('instrumental')} вашего устройства, пока оно открыто.`,
    [
      { id: 'deny', type: 'default', text: 'Не разрешать' },
      { id: 'allow', type: 'default', text: 'Разрешить' },
    ],
  );
  if (choice !== 'allow') return false;
  useMediaGrantsStore.setState({ [botUserId]: [...new Set([...getGrants(), ...requestedGrants])] });
  return true;
}
