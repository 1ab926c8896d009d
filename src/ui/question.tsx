import { useState } from 'react';
import { ConfirmDialog } from './confirm-dialog';

export interface Question {
  title: string;
  message?: string;
  confirmLabel: string;
  cancelLabel?: string;
  destructive?: boolean;
  dismissOnBackdrop?: boolean;
  /** The question stays, and hears nothing else, until a promise has settled. */
  onConfirm(): void | Promise<void>;
}

/** Asks before something is done. Whoever uses it draws the element over his screen. */
export function useQuestion() {
  const [question, ask] = useState<Question | null>(null);
  const [isBusy, setBusy] = useState(false);
  const close = () => ask(null);
  const confirm = async ({ onConfirm }: Question) => {
    if (isBusy) return;
    const running = onConfirm();
    if (!running) return close();
    setBusy(true);
    await running.finally(() => {
      setBusy(false);
      close();
    });
  };
  const element = question ? (
    <ConfirmDialog
      cancelLabel="Отмена"
      {...question}
      onCancel={() => !isBusy && close()}
      onConfirm={() => void confirm(question)}
    />
  ) : null;
  return { ask, element };
}
