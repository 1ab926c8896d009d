import type { PressableProps, ViewStyle } from 'react-native';

export function isMouseDevice(): boolean {
  return window.matchMedia('(hover: hover) and (pointer: fine)').matches;
}

export function arrowCursor(on: boolean): ViewStyle | undefined {
  return on ? ({ cursor: 'default' } as unknown as ViewStyle) : undefined;
}

export function rightClick(handler: (() => void) | null | undefined): Partial<PressableProps> {
  if (!handler) return {};
  const onContextMenu = (event: Event) => {
    event.preventDefault(); // no menu of the browser over ours
    handler();
  };
  return { onContextMenu } as Partial<PressableProps>;
}
