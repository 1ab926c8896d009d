import { getParentalMe } from '@/api/parental-api';
import { usePageQuery } from '@/ui/use-page-query';

/**
 * `hasParentalPage` is false if parental control does not know the account. Without a response it is true, so
 * that users can open the page, which reports the problem.
 */
export function useParentalStatus() {
  const { value: status } = usePageQuery('parental', getParentalMe);
  return { isChild: status?.isChild === true, hasParentalPage: status !== null };
}
