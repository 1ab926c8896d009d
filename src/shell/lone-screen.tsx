import { useIsFocused } from 'expo-router';
import type { ReactElement } from 'react';
import { useGoBack } from '@/ui/back-button';
import { Covered } from '@/ui/cover';
import { FailsAlone } from '@/ui/fails-alone';

/** The layout of every screen: one that cannot be drawn leaves a way back, and one below another knows that it is. */
export const loneScreen = ({ children }: { children: ReactElement }) => <LoneScreen>{children}</LoneScreen>;

function LoneScreen({ children }: { children: ReactElement }) {
  return (
    <FailsAlone text="Не удалось показать этот экран" onLeave={useGoBack()}>
      <Covered isCovered={!useIsFocused()}>{children}</Covered>
    </FailsAlone>
  );
}
