/** Only pages outlive their version. */
export const setOldPageHandler = (_handle: (build: string) => void): void => {};

export const onScriptFailure = (): void => {};

export const fetchAhead = <Answer>(fetch: () => Promise<Answer>): Promise<Answer> => fetch();
