import { isMissedCallOutcome } from '@/model/calls';
import type { CallOutcome } from '@/model/types/calls';

export const MISSED_CALL_COLOR = '#E5484D';

/** Returns the colour of the icons that show how a call ended. */
export function getCallOutcomeColor(outcome: CallOutcome | null, isOutgoing: boolean): string {
  if (outcome === 'COMPLETED') return '#3DD68C';
  return isMissedCallOutcome(outcome, isOutgoing) ? MISSED_CALL_COLOR : '#5AA9F8';
}
