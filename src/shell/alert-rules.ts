import type { AppAlertRequest } from '@/store/alert-store';

/** How an alert is laid out and what closes it, from the number and kinds of its buttons. */
export function alertRules({ buttons, options }: AppAlertRequest) {
  const cancelButton = buttons.find((button) => button.style === 'cancel');
  const onlyButton = buttons.length === 1 ? buttons[0] : undefined;
  const cancelable = options?.cancelable ?? buttons.length === 1;
  return {
    cancelButton,
    /** A tap beside the card closes it. */
    cancelable,
    /** The back button and Escape close it. */
    closesOnBack: cancelable || cancelButton !== undefined,
    /** The button that answers for a dismissal. */
    dismissTarget: cancelButton ?? onlyButton,
    stacked: buttons.length > 2,
    /** Equal cells in a row and the cancel button below them. */
    split: Boolean(options?.cancelBelow) && cancelButton !== undefined && buttons.length > 1,
  };
}
