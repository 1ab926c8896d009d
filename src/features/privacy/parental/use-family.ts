import { getParentalMe, listChildren } from '@/api/parental-api';
import { ApiError } from '@/session/api-client';
import { LOADING_FAILED } from '@/ui/query-status';
import { usePageQuery } from '@/ui/use-page-query';

async function loadFamily() {
  const [status, response] = await Promise.all([getParentalMe(), listChildren()]);
  return { status, ...response };
}

export const useFamily = () =>
  usePageQuery('family', loadFamily, (reason) =>
    reason instanceof ApiError ? `${LOADING_FAILED} (код ${reason.status})` : LOADING_FAILED,
  );
