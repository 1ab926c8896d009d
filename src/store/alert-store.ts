import { createAccountStore } from '@/core/account-store';
import { getErrorReason, isConnectionError, NO_CONNECTION } from '@/session/request-errors';

export interface AppAlertButton {
  /** "ОК" when absent. */
  text?: string;
  style?: 'default' | 'cancel' | 'destructive';
  /** Runs after the alert has left the queue. `checked` is the state of its checkbox, if any. */
  onPress?: (value?: undefined, checked?: boolean) => void;
}

export interface AppAlertOptions {
  /** A tap outside the dialog closes it. By default only when there is a single button. */
  cancelable?: boolean;
  /** The cancel button stands alone below a row of the others. */
  cancelBelow?: boolean;
  checkbox?: { label: string; initial?: boolean };
  /** Called when the alert is dismissed and no button handles that. */
  onDismiss?: () => void;
  /** Identifies the caller, so that the alert can be withdrawn. */
  alertKey?: string;
  /** Opened by a mini app's page, possibly right where the user is tapping. */
  isFromMiniApp?: boolean;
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
  /** Oldest first; the first one is displayed. */
  queue: AppAlertRequest[];
  push(request: AppAlertRequest): void;
  shift(): void;
  /** Removes the caller's pending alerts, as if they had been dismissed. */
  withdraw(alertKey: string): void;
}

const MAX_BUTTONS = 3;

export const useAppAlertStore = createAccountStore<AppAlertState>((set, get) => ({
  queue: [],
  push: (request) => set((state) => ({ queue: [...state.queue, request] })),
  shift: () => set((state) => (state.queue.length === 0 ? state : { queue: state.queue.slice(1) })),
  withdraw(alertKey) {
    const { queue } = get();
    const withdrawn = queue.filter(({ options }) => options?.alertKey === alertKey);
    if (withdrawn.length === 0) return;
    set({ queue: queue.filter((request) => !withdrawn.includes(request)) });
    for (const { options } of withdrawn) options?.onDismiss?.();
  },
}));

export const isAlertOpen = (alertKey: string): boolean =>
  useAppAlertStore.getState().queue.some(({ options }) => options?.alertKey === alertKey);

let lastId = 0;

/** Shows a dialog above every screen, after any alerts already queued. Returns immediately. */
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

/** Shows an alert for a failure, with the error's message. */
export const alertError = (title: string, error: unknown) =>
  appAlert(title, isConnectionError(error) ? NO_CONNECTION : getErrorReason(error) || String(error));

/**
 * Asks for confirmation before an irreversible action. Repeated taps open a single dialog. Returns the
 * alertKey, for withdrawing the dialog.
 */
export function confirmAction(
  title: string,
  message: string | undefined,
  label: string,
  onConfirm: () => unknown,
) {
  const alertKey = `${title} ${message}`;
  if (isAlertOpen(alertKey)) return alertKey;
  const buttons: AppAlertButton[] = [
    { text: 'Отмена', style: 'cancel' },
    { text: label, style: 'destructive', onPress: () => void onConfirm() },
  ];
  appAlert(title, message, buttons, { alertKey });
  return alertKey;
}
