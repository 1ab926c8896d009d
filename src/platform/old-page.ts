/** Only pages outlive their version. */
export const setOldPageHandler = (_handle: (build: string) => void): void => {};

export const onScriptFailure = (): void => {};
