/** Only a web page can stay open while the server gets a newer version. */
export const onScriptFailure = (_isAskedAnew: boolean): void => {};
export const onScreenMissing = (): void => {};

export const fetchAhead = <Answer>(fetch: () => Promise<Answer>): Promise<Answer> => fetch();
