import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { getParentalMe } from '@/api/parental-api';

/** Asked for whenever the user comes to the screen. An account that parental control does not know has no page of it. */
export function useParentalStatus() {
  const [status, setStatus] = useState({ isChild: false, isKnown: true });
  useFocusEffect(
    useCallback(() => {
      let isCurrent = true;
      getParentalMe().then(
        (found) => isCurrent && setStatus({ isChild: found?.isChild === true, isKnown: found !== null }),
        () => {}, // what was known stays
      );
      return () => {
        isCurrent = false;
      };
    }, []),
  );
  return status;
}
