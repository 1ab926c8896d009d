/** Only a web page can stay open while the server gets a newer version. */
export const reportScriptFailure = (_options: { isNewRequest: boolean }): void => {};
export const reportMissingScreen = (): void => {};

export const preloadScripts = <Result>(fetch: () => Promise<Result>): Promise<Result> => fetch();
