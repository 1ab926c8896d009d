import { useIsFocused } from 'expo-router';
import type { ReactElement } from 'react';
import { useGoBack } from '@/ui/back-button';
import { CoverableArea } from '@/ui/cover';
import { ErrorBoundary } from '@/ui/error-boundary';

/**
 * Wraps every screen in an error boundary with a way back, and tells the screen when another one covers it.
 */
export const renderScreenBoundary = ({ children }: { children: ReactElement }) => (
  <ScreenBoundary>{children}</ScreenBoundary>
);

function ScreenBoundary({ children }: { children: ReactElement }) {
  return (
    <ErrorBoundary text="Не удалось показать этот экран" onLeave={useGoBack()}>
      <CoverableArea isCovered={!useIsFocused()}>{children}</CoverableArea>
    </ErrorBoundary>
  );
}
