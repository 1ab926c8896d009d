import { isContentOfOtherApp } from './content-uri';
import { cachePath } from './files';
import { shareIntentModule } from './share-intent-module';
import type {
  SharedMediaItem,
  ShareIntentModule,
  ShareSubscription,
  ShareTarget,
} from './share-intent-types';

const NO_SUBSCRIPTION: ShareSubscription = { remove() {} };

/**
 * Gives access to content shared by other apps, and to the chats that the system suggests to them. Without
 * the module, all calls return harmless defaults.
 */
export function createShareIntent(module: ShareIntentModule | null) {
  /** For calls whose result does not matter. */
  const ignoreErrors = async (call: () => unknown) => {
    try {
      await call();
    } catch {
      // The system keeps what it showed before.
    }
  };
  return {
    consumeInitialSharedText: async () => (await module?.getInitialSharedText()) || null,
    consumeInitialSharedMedia: async () =>
      ((await module?.getInitialSharedMedia()) ?? []).filter(isFromOtherApp),
    addShareTextListener: (listener: (text: string) => void) =>
      module?.addListener('onShareText', ({ text }) => listener(text)) ?? NO_SUBSCRIPTION,
    addShareMediaListener: (listener: (items: SharedMediaItem[]) => void) =>
      module?.addListener('onShareMedia', ({ items }) => listener(items.filter(isFromOtherApp))) ??
      NO_SUBSCRIPTION,
    moveAppToBack: () => ignoreErrors(() => module?.moveToBack?.()),
    supportsShareTargets: Boolean(module?.setShareTargets),
    setShareTargets: (targets: ShareTarget[]) => ignoreErrors(() => module?.setShareTargets?.(targets)),
    clearShareTargets: () => ignoreErrors(() => module?.clearShareTargets?.()),
    async consumeShareTarget(): Promise<string | null> {
      try {
        return (await module?.consumeShareTarget?.()) || null;
      } catch {
        return null;
      }
    },
  };
}

/** Another app may name any path, even to our own data. Accepts only its content and files copied for us. */
function isFromOtherApp({ uri }: SharedMediaItem): boolean {
  if (isContentOfOtherApp(uri)) return true;
  const hasParentFolderStep = /(^|\/)(\.|%2e){2}(\/|%2f|$)/i.test(uri); // "..", which could leave the cache
  return !hasParentFolderStep && uri.startsWith(cachePath(''));
}

export const {
  consumeInitialSharedText,
  consumeInitialSharedMedia,
  addShareTextListener,
  addShareMediaListener,
  moveAppToBack,
  supportsShareTargets,
  setShareTargets,
  clearShareTargets,
  consumeShareTarget,
} = createShareIntent(shareIntentModule);
