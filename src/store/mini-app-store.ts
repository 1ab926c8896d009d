import { createAccountStore } from '@/core/account-store';
import type { MiniAppBottomButton, MiniAppSession } from '@/model/types/bots';

const MAX_OPEN_MINI_APPS = 3;
export const MINI_APP_BAR_HEIGHT = 52;

/** What a page has requested from the client around it. */
export interface MiniAppUi {
  ready: boolean;
  expanded: boolean;
  fullscreen: boolean;
  mainButton: MiniAppBottomButton;
  secondaryButton: MiniAppBottomButton;
  backButtonVisible: boolean;
  settingsButtonVisible: boolean;
  headerColor: string | null;
  backgroundColor: string | null;
  bottomBarColor: string | null;
  /** Asks for confirmation before it closes. */
  closingConfirmation: boolean;
  /** The sheet follows vertical swipes on the page. */
  verticalSwipes: boolean;
}

const createButton = (text: string): MiniAppBottomButton => ({
  isVisible: false,
  isActive: true,
  isProgressVisible: false,
  text,
  color: null,
  textColor: null,
});

export const DEFAULT_MINI_APP_UI: MiniAppUi = {
  ready: false,
  expanded: true,
  fullscreen: false,
  mainButton: createButton('Продолжить'),
  secondaryButton: createButton('Отмена'),
  backButtonVisible: false,
  settingsButtonVisible: false,
  headerColor: null,
  backgroundColor: null,
  bottomBarColor: null,
  closingConfirmation: false,
  verticalSwipes: true,
};

export interface MiniAppEntry {
  session: MiniAppSession;
  ui: MiniAppUi;
  /** The page reloads when this changes. */
  reloadKey: number;
  openedAt: number;
}

export interface MiniAppLaunchState {
  id: number;
  botUserId: string;
  botName: string | null;
  botAvatarUri: string | null;
  error: string | null;
}

interface OpenMiniApps {
  /** The one most recently opened or brought to the front is last. */
  entries: MiniAppEntry[];
  activeId: string | null;
  /** All are waiting in the bar. */
  minimized: boolean;
}

interface MiniAppState extends OpenMiniApps {
  launching: MiniAppLaunchState | null;
  startLaunching(app: Pick<MiniAppLaunchState, 'botUserId' | 'botName' | 'botAvatarUri'>): number;
  failLaunching(id: number, error: string): void;
  clearLaunching(id?: number): void;
  open(session: MiniAppSession): void;
  activate(sessionId: string): void;
  minimize(): void;
  restore(): void;
  /** These apply to the mini app in front unless another one is named. */
  close(sessionId?: string): void;
  reload(sessionId?: string): void;
  updateUi(changes: Partial<MiniAppUi>, sessionId?: string): void;
  closeAll(): void;
}

const createUi = ({ mode }: MiniAppSession): MiniAppUi => ({
  ...DEFAULT_MINI_APP_UI,
  expanded: mode !== 'compact',
  fullscreen: mode === 'fullscreen',
});

const NO_MINI_APPS: OpenMiniApps = { entries: [], activeId: null, minimized: false };

const hasSessionId = (sessionId: string | null) => (entry: MiniAppEntry) =>
  entry.session.sessionId === sessionId;

let releaseFocus: (() => void) | null = null;
/** Registers a function that takes the keyboard focus from a page leaving the front, which would keep it. */
export function setMiniAppFocusReleaser(release: (() => void) | null) {
  releaseFocus = release;
}

export const useMiniAppStore = createAccountStore<MiniAppState>((set, get) => {
  let lastLaunch = 0;

  /** Changes which page is in front. */
  const changeFront = (change: (state: OpenMiniApps) => Partial<OpenMiniApps>) => {
    releaseFocus?.();
    set(change);
  };
  const updateEntry = (sessionId: string | null, update: (entry: MiniAppEntry) => MiniAppEntry) =>
    set(({ entries }) => ({
      entries: entries.map((entry) => (hasSessionId(sessionId)(entry) ? update(entry) : entry)),
    }));

  return {
    ...NO_MINI_APPS,
    launching: null,

    startLaunching(app) {
      const id = ++lastLaunch;
      set({ launching: { ...app, id, error: null } });
      return id;
    },
    failLaunching: (id, error) =>
      set(({ launching }) => (launching?.id === id ? { launching: { ...launching, error } } : {})),
    clearLaunching: (id) =>
      set(({ launching }) =>
        launching && (id === undefined || id === launching.id) ? { launching: null } : {},
      ),

    open: (session) =>
      changeFront(({ entries }) => {
        const previous = entries.find((entry) => entry.session.botUserId === session.botUserId);
        const entry = {
          session,
          ui: createUi(session),
          reloadKey: (previous?.reloadKey ?? 0) + 1,
          openedAt: Date.now(),
        };
        return {
          entries: [...entries.filter((other) => other !== previous), entry].slice(-MAX_OPEN_MINI_APPS),
          activeId: session.sessionId,
          minimized: false,
        };
      }),
    activate(sessionId) {
      const entry = get().entries.find(hasSessionId(sessionId));
      if (!entry) return;
      changeFront(({ entries }) => ({
        entries: [...entries.filter((other) => other !== entry), entry],
        activeId: sessionId,
        minimized: false,
      }));
    },
    minimize: () => changeFront(({ activeId }) => ({ minimized: activeId !== null })),
    restore: () => set({ minimized: false }),
    close: (sessionId = get().activeId ?? '') =>
      changeFront(({ entries, activeId, minimized }) => {
        const remaining = entries.filter((entry) => !hasSessionId(sessionId)(entry));
        const last = remaining.at(-1);
        if (!last) return NO_MINI_APPS;
        // The others wait in the bar: the user has not asked for any of them.
        if (sessionId === activeId) {
          return { entries: remaining, activeId: last.session.sessionId, minimized: true };
        }
        return { entries: remaining, activeId, minimized };
      }),
    closeAll: () => changeFront(() => NO_MINI_APPS),
    reload(sessionId = get().activeId ?? '') {
      releaseFocus?.();
      updateEntry(sessionId, (entry) => {
        const { session, reloadKey } = entry;
        return { ...entry, ui: createUi(session), reloadKey: reloadKey + 1 };
      });
    },
    updateUi: (changes, sessionId) =>
      updateEntry(sessionId ?? get().activeId, (entry) => ({ ...entry, ui: { ...entry.ui, ...changes } })),
  };
});

export const selectMiniAppEntry = (
  { entries }: OpenMiniApps,
  sessionId: string | null,
): MiniAppEntry | null => entries.find(hasSessionId(sessionId)) ?? null;

/** Returns whether a mini app covers every screen. */
export const isMiniAppInFront = ({ activeId, minimized }: OpenMiniApps): boolean =>
  activeId !== null && !minimized;

/** Returns the mini app that has to close when one of this bot opens. */
export const selectMiniAppToReplace = ({ entries }: OpenMiniApps, botUserId: string): MiniAppEntry | null =>
  entries.find(({ session }) => session.botUserId === botUserId) ??
  (entries.length < MAX_OPEN_MINI_APPS ? null : entries[0]!);

/** Returns the height of the bar at the bottom of the window, which the shell keeps free on every screen. */
export const useMiniAppBarOffset = (): number =>
  useMiniAppStore(({ activeId, minimized }) => (activeId && minimized ? MINI_APP_BAR_HEIGHT : 0));
