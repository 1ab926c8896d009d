import { useState } from 'react';
import { ConfirmDialog } from './confirm-dialog';

export interface ConfirmRequest {
  title: string;
  message?: string;
  confirmLabel: string;
  cancelLabel?: string;
  destructive?: boolean;
  dismissOnBackdrop?: boolean;
  /** If it returns a promise, the dialog stays open and inactive until that has settled. */
  onConfirm(): void | Promise<void>;
}

/** Asks the user to confirm something. The caller renders `element` over its screen. */
export function useConfirm() {
  const [request, ask] = useState<ConfirmRequest | null>(null);
  const [isBusy, setBusy] = useState(false);
  const close = () => ask(null);
  const confirm = async ({ onConfirm }: ConfirmRequest) => {
    if (isBusy) return;
    const result = onConfirm();
    if (!result) return close();
    setBusy(true);
    await result.finally(() => {
      setBusy(false);
      close();
    });
  };
  const element = request ? (
    <ConfirmDialog
      cancelLabel="Отмена"
      {...request}
      onCancel={() => !isBusy && close()}
      onConfirm={() => void confirm(request)}
    />
  ) : null;
  return { ask, element };
}
