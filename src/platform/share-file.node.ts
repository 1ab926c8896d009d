/** A test has no other apps. */
export const canShareFiles = (): boolean => false;

export async function shareFile(_uri: string, _name: string, _mime: string): Promise<void> {}
