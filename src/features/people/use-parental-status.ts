import { getParentalMe } from '@/api/parental-api';
import { useContents } from '@/ui/use-contents';

/** An account that parental control does not know has no page of it. Known without an answer, too: the page tells. */
export function useParentalStatus() {
  const { value: status } = useContents('parental', getParentalMe);
  return { isChild: status?.isChild === true, isKnown: status !== null };
}
