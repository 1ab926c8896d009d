import { acceptMiniAppTerms, hasAcceptedMiniAppTerms } from '@/api/mini-apps-api';
import { createAccountStore } from '@/core/account-store';
import { createAccountCheck } from '@/core/current-account';
import { getMiniAppConsents, saveMiniAppConsents } from '@/storage/ui-state';

/** Entry in the list of accepted bots that covers all mini apps. */
const ALL_MINI_APPS = '*';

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

/**
 * Returns whether the user has accepted the terms of use, and asks for it if not. One answer covers all mini
 * apps. Returns false if the launch is no longer wanted.
 */
export async function ensureMiniAppConsent(
  bot: MiniAppBot,
  isStillWanted = createAccountCheck(),
): Promise<boolean> {
  const acceptedIds = await readAccepted();
  if (acceptedIds.includes(ALL_MINI_APPS) || acceptedIds.includes(bot.botUserId)) return isStillWanted();

  const isAcceptedOnServer = await hasAcceptedMiniAppTerms().catch(() => false);
  if (!isStillWanted()) return false;
  if (!isAcceptedOnServer) {
    const isAccepted = await askForConsent(bot);
    if (!isAccepted || !isStillWanted()) return false;
    acceptMiniAppTerms().catch(() => {}); // on failure other devices ask again
  }
  // If this fails, the next launch asks again.
  await saveMiniAppConsents(JSON.stringify([...acceptedIds, ALL_MINI_APPS])).catch(() => {});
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
function askForConsent(bot: MiniAppBot): Promise<boolean> {
  useMiniAppConsentStore.getState().request?.resolve(false);
  return new Promise((resolvePromise) => {
    const resolve = (isAccepted: boolean) => {
      useMiniAppConsentStore.setState({ request: null });
      resolvePromise(isAccepted);
    };
    useMiniAppConsentStore.setState({ request: { ...bot, resolve } });
  });
}
