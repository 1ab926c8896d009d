import { createAccountStore } from '@/core/account-store';
import { isLostLine, NO_CONNECTION, reasonOf } from '@/session/request-errors';

export interface AppAlertButton {
  /** "ОК" when absent. */
  text?: string;
  style?: 'default' | 'cancel' | 'destructive';
  /** Runs after the alert has left the queue; `checked` is the state of the alert's tick box, if it has one. */
  onPress?: (value?: undefined, checked?: boolean) => void;
}

export interface AppAlertOptions {
  /** A tap beside the dialog closes it. Absent: only when there is one button. */
  cancelable?: boolean;
  /** The cancel button stands alone below a row of the others. */
  cancelBelow?: boolean;
  checkbox?: { label: string; initial?: boolean };
  /** The alert was dismissed and no button answers for that. */
  onDismiss?: () => void;
  /** Whose question it is, so that it can be withdrawn. */
  asker?: string;
  /** A mini app's page asks, perhaps just where somebody taps on it. */
  isOfPage?: boolean;
}

export interface AppAlertRequest {
  id: number;
  title: string;
  message?: string;
  /** One to three. */
  buttons: AppAlertButton[];
  options?: AppAlertOptions;
}

interface AppAlertState {
  /** Oldest first; the first one is on show. */
  queue: AppAlertRequest[];
  push(request: AppAlertRequest): void;
  shift(): void;
  /** Takes back what somebody still asks, as if it had been dismissed. */
  withdraw(asker: string): void;
}

const MAX_BUTTONS = 3;

export const useAppAlertStore = createAccountStore<AppAlertState>((set, get) => ({
  queue: [],
  push: (request) => set((state) => ({ queue: [...state.queue, request] })),
  shift: () => set((state) => (state.queue.length === 0 ? state : { queue: state.queue.slice(1) })),
  withdraw(asker) {
    const { queue } = get();
    const withdrawn = queue.filter(({ options }) => options?.asker === asker);
    if (withdrawn.length === 0) return;
    set({ queue: queue.filter((request) => !withdrawn.includes(request)) });
    for (const { options } of withdrawn) options?.onDismiss?.();
  },
}));

export const isAsking = (asker: string): boolean =>
  useAppAlertStore.getState().queue.some(({ options }) => options?.asker === asker);

let lastId = 0;

/** Shows a dialog above every screen, after those that already wait. Returns at once. */
export function appAlert(
  title: string,
  message?: string,
  buttons?: AppAlertButton[],
  options?: AppAlertOptions,
) {
  lastId += 1;
  useAppAlertStore.getState().push({
    id: lastId,
    title,
    message: message || undefined,
    buttons: buttons?.length ? buttons.slice(0, MAX_BUTTONS) : [{ text: 'ОК' }],
    options,
  });
}

/** The same for something that failed, with what the error says. */
export const alertOfFailure = (title: string, error: unknown) =>
  appAlert(title, isLostLine(error) ? NO_CONNECTION : reasonOf(error) || String(error));

/**
 * Asks before something that cannot be taken back. Once, however often somebody presses before he sees it. Answers the
 * asker, by whom the question can be withdrawn.
 */
export function askBefore(title: string, message: string | undefined, label: string, act: () => unknown) {
  const asker = `${title} ${message}`;
  if (isAsking(asker)) return asker;
  const buttons: AppAlertButton[] = [
    { text: 'Отмена', style: 'cancel' },
    { text: label, style: 'destructive', onPress: () => void act() },
  ];
  appAlert(title, message, buttons, { asker });
  return asker;
}
