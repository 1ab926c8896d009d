/** Pages have no access to the device's fingerprints. */
export async function isBiometricsAvailable(): Promise<boolean> {
  return false;
}

export async function authenticate(_prompt: string, _cancelLabel?: string): Promise<boolean> {
  return false;
}
