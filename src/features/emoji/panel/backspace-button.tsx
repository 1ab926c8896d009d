import { useEffect, useRef } from 'react';
import { useStableCallback } from '@/ui/use-stable-callback';
import { PanelCornerButton } from './panel-corner-button';

const HOLD_DELAY_MS = 350;
const REPEAT_MS = 70;

/** Deletes once, or repeatedly while held. */
export function BackspaceButton({ onBackspace }: { onBackspace(): void }) {
  const erase = useStableCallback(onBackspace);
  const timer = useRef<ReturnType<typeof setInterval>>(undefined);
  const stop = () => clearInterval(timer.current);
  useEffect(() => () => clearInterval(timer.current), []);
  return (
    <PanelCornerButton
      icon="delete"
      label="Стереть"
      onPress={onBackspace}
      delayLongPress={HOLD_DELAY_MS}
      onLongPress={() => {
        stop();
        timer.current = setInterval(erase, REPEAT_MS);
      }}
      onPressOut={stop}
    />
  );
}
