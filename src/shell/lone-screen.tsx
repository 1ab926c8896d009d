import { useIsFocused } from 'expo-router';
import type { ReactElement } from 'react';
import { useGoBack } from '@/ui/back-button';
import { Covered } from '@/ui/cover';
import { FailsAlone } from '@/ui/fails-alone';

/**
 * Wraps every screen in an error boundary with a way back, and tells the screen when another one covers it.
 */
export const loneScreen = ({ children }: { children: ReactElement }) => <LoneScreen>{children}</LoneScreen>;

function LoneScreen({ children }: { children: ReactElement }) {
  return (
    <FailsAlone text="Не удалось показать этот экран" onLeave={useGoBack()}>
      <Covered isCovered={!useIsFocused()}>{children}</Covered>
    </FailsAlone>
  );
}
