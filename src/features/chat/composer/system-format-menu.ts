import { FORMAT_ACTIONS, type FormatAction } from './format-actions';

/** The native module that adds our formats to the system's menu for selected text. */
export interface TextFormatMenuModule {
  /** Resolves to false while the field is not ready. */
  attach(viewTag: number): Promise<boolean>;
  detach(viewTag: number): Promise<unknown>;
  dismiss?(viewTag: number): Promise<unknown>;
  release?(viewTag: number): Promise<unknown>;
  addListener(
    event: 'onFormat',
    listener: (event: { viewTag: number; action: string }) => void,
  ): { remove(): void };
}

const RETRY_MS = 300;
const MAX_RETRIES = 10;

/** Never throws: the composer's own menu offers the same formats. */
export function createSystemFormatMenu(module: TextFormatMenuModule) {
  const callModule = async (operation: 'attach' | 'detach' | 'dismiss' | 'release', viewTag: number) => {
    try {
      return await module[operation]?.(viewTag);
    } catch {
      return undefined;
    }
  };
  return {
    /** Returns a function that detaches it. */
    attach(viewTag: number, onFormat: (action: FormatAction) => void): () => void {
      const subscription = module.addListener('onFormat', (event) => {
        const row = FORMAT_ACTIONS.find(({ action }) => action === event.action);
        if (row && event.viewTag === viewTag) onFormat(row.action);
      });
      let timer: ReturnType<typeof setTimeout> | undefined;
      let isStopped = false;
      const attempt = async (retries: number) => {
        const isAttached = await callModule('attach', viewTag);
        if (isAttached !== false || isStopped || retries === 0) return;
        timer = setTimeout(() => void attempt(retries - 1), RETRY_MS);
      };
      void attempt(MAX_RETRIES);
      return () => {
        isStopped = true;
        clearTimeout(timer);
        subscription.remove();
        void callModule('detach', viewTag);
      };
    },
    /** Attaches again, for a field that the system has recreated. */
    reattach: (viewTag: number) => void callModule('attach', viewTag),
    /** Closes the system's menu, to make room for the composer's. */
    dismiss: (viewTag: number) => void callModule('dismiss', viewTag),
    /** Lets the system show its menu again. */
    release: (viewTag: number) => void callModule('release', viewTag),
  };
}
