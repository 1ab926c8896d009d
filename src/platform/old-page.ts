/** Only pages outlive their version. */
export const onScriptFailure = (_isAskedAnew: boolean): void => {};
export const onScreenMissing = (): void => {};

export const fetchAhead = <Answer>(fetch: () => Promise<Answer>): Promise<Answer> => fetch();
