import { create } from 'zustand';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { openUrl } from '@/platform/links';
import { reloadLatestVersion } from '@/platform/service-worker';
import { storeUpdate } from '@/platform/store-update';
import { setUpdateRequiredHandler } from '@/session/api-client';
import { getDesktopShell } from '@/session/desktop-shell';
import { settings } from '@/settings';
import { createDevLogger } from '@/tools/dev-logger';
import { isOver } from '@/tools/is-over';
import { getServerAppVersion, isHttpsUrl } from './app-version';
import { APP_STORES, type AppStore, getAppStore } from './install-source';

const log = createDevLogger('app-update');

const RECHECK_AFTER_MS = 3 * 60 * 60 * 1000;
const DOWNLOAD_FAILED = 'Не удалось скачать обновление. Проверьте соединение и попробуйте ещё раз.';

interface AppUpdateState {
  /** "store": the store has an update; "latest": the server requires one. */
  availableVersion: 'store' | 'latest' | null;
  installing: boolean;
  /** The server no longer supports this version: the offer cannot be dismissed. */
  updateRequired: boolean;
  updateReason: string | null;
  /** Page of the app in RuStore, as given by the server. */
  rustoreUrl: string | null;
  desktopUrl: string | null;
  errorMessage: string | null;
  storeSource: AppStore | null;
  newVersion: string | null;
  newVersionCode: number | null;
  updateSizeBytes: number | null;
  publishedAt: string | null;

  checkForUpdate(): Promise<void>;
  installUpdate(): Promise<void>;
  dismiss(): void;
}

let isChecking = false;

export const useAppUpdateStore = create<AppUpdateState>()((set, get) => {
  /** Loads the offer's details. Either response may be late or missing; the store's version wins. */
  function loadDetails(store: AppStore) {
    const ignore = () => {};
    getServerAppVersion().then(({ version, publishedAt }) => {
      set({ newVersion: get().newVersion || version || null, publishedAt: publishedAt ?? null });
    }, ignore);
    const detailsRequest =
      store === 'play' ? storeUpdate?.getPlayUpdateDetails?.() : storeUpdate?.getRuStoreUpdateDetails?.();
    detailsRequest?.then((details) => {
      if (!details) return;
      set({
        newVersion: details.versionName || get().newVersion,
        newVersionCode: details.versionCode > 0 ? details.versionCode : null,
        updateSizeBytes: details.sizeBytes > 0 ? details.sizeBytes : null,
      });
    }, ignore);
  }

  return {
    availableVersion: null,
    installing: false,
    updateRequired: false,
    updateReason: null,
    rustoreUrl: null,
    desktopUrl: null,
    errorMessage: null,
    storeSource: null,
    newVersion: null,
    newVersionCode: null,
    updateSizeBytes: null,
    publishedAt: null,

    async checkForUpdate() {
      const store = getAppStore();
      if (!storeUpdate || !store || isChecking || get().installing || get().availableVersion) return;
      isChecking = true;
      try {
        const hasUpdate = await (store === 'play'
          ? storeUpdate.checkPlayUpdate()
          : storeUpdate.checkRuStoreUpdate());
        if (!hasUpdate) return;
        set({
          availableVersion: 'store',
          storeSource: store,
          errorMessage: null,
          newVersionCode: null,
          updateSizeBytes: null,
        });
        loadDetails(store);
      } catch (error) {
        log('checkForUpdate failed (non-fatal)', { error: String(error) });
      } finally {
        isChecking = false;
      }
    },

    async installUpdate() {
      const { storeSource, desktopUrl, installing } = get();
      if (installing) return;
      const shell = getDesktopShell();
      if (shell && desktopUrl) {
        set({ installing: true, errorMessage: null });
        // Only the application's own updater verifies what it installs; the application then restarts.
        if (await shell.installUpdate(desktopUrl).catch(() => false)) return;
        set({ installing: false, errorMessage: DOWNLOAD_FAILED });
        return;
      }
      if (!storeSource || !storeUpdate) {
        set({ installing: true });
        await reloadLatestVersion(); // a browser gets the new version by reloading
        set({ installing: false });
        return;
      }
      set({ installing: true, errorMessage: null });
      const start = storeSource === 'play' ? storeUpdate.startPlayUpdate() : storeUpdate.startRuStoreUpdate();
      const isStarted = await start.catch((error) => {
        log('store update failed', { error: String(error) });
        return false;
      });
      set({ installing: false });
      if (isStarted) set({ availableVersion: null, storeSource: null });
      else await openUrl(APP_STORES[storeSource].page).catch(() => {}); // the offer stays for another attempt
    },

    dismiss() {
      if (!get().updateRequired) set({ availableVersion: null, storeSource: null, errorMessage: null });
    },
  };
});

setUpdateRequiredHandler((_apkUrl, { reason, rustoreUrl, desktopUrl }) => {
  // An empty string is deliberate: the app is not available in that store.
  const configuredPage = rustoreUrl === '' ? '' : settings.ruStoreUrl || null;
  useAppUpdateStore.setState({
    availableVersion: 'latest',
    updateRequired: true,
    updateReason: reason ?? null,
    rustoreUrl: isHttpsUrl(rustoreUrl) ? rustoreUrl : configuredPage,
    desktopUrl: isHttpsUrl(desktopUrl) ? desktopUrl : null,
    errorMessage: null,
  });
});

let inactiveSince: number | null = getAppState() === 'active' ? null : Date.now();
onAppStateChange((state) => {
  if (state !== 'active') {
    inactiveSince ??= Date.now();
    return;
  }
  if (inactiveSince !== null && isOver(inactiveSince, RECHECK_AFTER_MS))
    void useAppUpdateStore.getState().checkForUpdate();
  inactiveSince = null;
});
