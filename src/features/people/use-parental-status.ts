import { getParentalMe } from '@/api/parental-api';
import { usePageQuery } from '@/ui/use-page-query';

/**
 * `isKnown` is false if parental control does not know the account, which then has no page there. Without a
 * response it is true: the page reports the problem.
 */
export function useParentalStatus() {
  const { value: status } = usePageQuery('parental', getParentalMe);
  return { isChild: status?.isChild === true, isKnown: status !== null };
}
