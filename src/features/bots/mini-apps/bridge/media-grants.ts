import { createAccountStore } from '@/core/account-store';
import type { MiniAppBridgeContext, SourcePage } from './context';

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
  { origin, isLaunchPage }: SourcePage,
  kinds: MediaKind[],
): Promise<boolean> {
  const requestedGrants = kinds.map((kind) => `${origin} ${kind}`);
  const getGrants = () => useMediaGrantsStore.getState()[botUserId] ?? [];
  if (requestedGrants.every((entry) => getGrants().includes(entry))) return true;

  const listDevices = (grammaticalCase: 'dative' | 'instrumental') =>
    kinds.map((kind) => DEVICE_NAMES[kind][grammaticalCase]).join(' и ');
  // A page behind a link may belong to someone other than the bot.
  const name = isLaunchPage ? botName : origin;
  const choice = await showPopup(
    `Разрешить «${name}» доступ к ${listDevices('dative')}?`,
    `Мини-приложение «${name}» сможет пользоваться ${listDevices('instrumental')} вашего устройства, пока оно открыто.`,
    [
      { id: 'deny', type: 'default', text: 'Не разрешать' },
      { id: 'allow', type: 'default', text: 'Разрешить' },
    ],
  );
  if (choice !== 'allow') return false;
  useMediaGrantsStore.setState({ [botUserId]: [...new Set([...getGrants(), ...requestedGrants])] });
  return true;
}
