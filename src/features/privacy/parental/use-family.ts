import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { getParentalMe, listChildren } from '@/api/parental-api';
import type { ParentalChild, ParentalStatus } from '@/model/types/parental';
import { ApiError } from '@/session/api-client';
import { LOADING_FAILED } from '@/ui/answer-status';

interface Family {
  status: ParentalStatus | null;
  /** Null until they are known. */
  children: ParentalChild[] | null;
  linkExistingEnabled: boolean;
}

const UNKNOWN: Family = { status: null, children: null, linkExistingEnabled: false };

/** Read anew whenever the user comes to the page. What was read before stays when that fails. */
export function useFamily() {
  const [family, setFamily] = useState(UNKNOWN);
  const [error, setError] = useState<string | null>(null);
  useFocusEffect(
    useCallback(() => {
      let isCurrent = true;
      Promise.all([getParentalMe(), listChildren()]).then(
        ([status, answer]) => {
          if (!isCurrent) return;
          setFamily({ status, ...answer });
          setError(null);
        },
        (reason) => {
          if (!isCurrent) return;
          setError(reason instanceof ApiError ? `${LOADING_FAILED} (код ${reason.status})` : LOADING_FAILED);
        },
      );
      return () => {
        isCurrent = false;
      };
    }, []),
  );
  return { ...family, error };
}
