/** A page has no fingerprint of its own to compare with. */
export async function isBiometricsAvailable(): Promise<boolean> {
  return false;
}

export async function authenticate(_prompt: string, _cancelLabel?: string): Promise<boolean> {
  return false;
}
