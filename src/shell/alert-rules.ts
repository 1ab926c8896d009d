import type { AppAlertRequest } from '@/store/alert-store';

/** Determines how an alert is laid out and what closes it, from the number and styles of its buttons. */
export function alertRules({ buttons, options }: AppAlertRequest) {
  const cancelButton = buttons.find((button) => button.style === 'cancel');
  const onlyButton = buttons.length === 1 ? buttons[0] : undefined;
  const cancelable = options?.cancelable ?? buttons.length === 1;
  return {
    cancelButton,
    /** A tap outside the card closes the alert. */
    cancelable,
    /** The back button and Escape close the alert. */
    closesOnBack: cancelable || cancelButton !== undefined,
    /** Button whose handler runs when the alert is dismissed. */
    dismissTarget: cancelButton ?? onlyButton,
    stacked: buttons.length > 2,
    /** Equal cells in a row, with the cancel button below them. */
    split: Boolean(options?.cancelBelow) && cancelButton !== undefined && buttons.length > 1,
  };
}
