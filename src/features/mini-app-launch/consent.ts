import { acceptMiniAppTerms, hasAcceptedMiniAppTerms } from '@/api/mini-apps-api';
import { createAccountStore } from '@/core/account-store';
import { createAccountCheck } from '@/core/current-account';
import { getMiniAppConsents, saveMiniAppConsents } from '@/storage/ui-state';

/** Entry in the list of accepted bots that covers all mini apps. */
const ALL = '*';

interface MiniAppBot {
  botUserId: string;
  botName: string;
  botAvatarUri?: string | null;
  privacyPolicyUrl?: string | null;
}

interface MiniAppConsentRequest extends MiniAppBot {
  resolve(accepted: boolean): void;
}

export const useMiniAppConsentStore = createAccountStore<{ request: MiniAppConsentRequest | null }>(() => ({
  request: null,
}));

/** Returns whether the terms of use are accepted. Asks once for all mini apps, while `isInTime()` holds. */
export async function ensureMiniAppConsent(
  bot: MiniAppBot,
  isInTime = createAccountCheck(),
): Promise<boolean> {
  const accepted = await readAccepted();
  if (accepted.includes(ALL) || accepted.includes(bot.botUserId)) return isInTime();

  const isKnown = await hasAcceptedMiniAppTerms().catch(() => false);
  if (!isInTime() || !(isKnown || (await ask(bot))) || !isInTime()) return false;
  if (!isKnown) acceptMiniAppTerms().catch(() => {}); // on failure other devices ask again
  await saveMiniAppConsents(JSON.stringify([...accepted, ALL])).catch(() => {}); // on failure the next launch asks again
  return true;
}

async function readAccepted(): Promise<string[]> {
  try {
    const list: unknown = JSON.parse((await getMiniAppConsents()) ?? '[]');
    return Array.isArray(list) ? list.filter((entry) => typeof entry === 'string') : [];
  } catch {
    return [];
  }
}

/** Shows one dialog at a time: a new one declines the previous one. */
function ask(bot: MiniAppBot): Promise<boolean> {
  useMiniAppConsentStore.getState().request?.resolve(false);
  return new Promise((answer) => {
    const resolve = (isAccepted: boolean) => {
      useMiniAppConsentStore.setState({ request: null });
      answer(isAccepted);
    };
    useMiniAppConsentStore.setState({ request: { ...bot, resolve } });
  });
}
