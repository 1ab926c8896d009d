import { getParentalMe } from '@/api/parental-api';
import { useContents } from '@/ui/use-contents';

/**
 * `isKnown` is false if parental control does not know the account, which then has no page there. Without a
 * response it is true: the page reports the problem.
 */
export function useParentalStatus() {
  const { value: status } = useContents('parental', getParentalMe);
  return { isChild: status?.isChild === true, isKnown: status !== null };
}
