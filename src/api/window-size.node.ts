export function getWindowSize(): { width: number; height: number } {
  return { width: 390, height: 844 };
}
