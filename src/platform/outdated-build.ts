/** Only a web page can stay open while the server gets a newer version. */
export const reportScriptFailure = (_isAskedAnew: boolean): void => {};
export const reportMissingScreen = (): void => {};

export const preloadScripts = <Answer>(fetch: () => Promise<Answer>): Promise<Answer> => fetch();
