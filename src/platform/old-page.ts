/** Only pages outlive their version. */
export const onScriptFailure = (): void => {};

export const fetchAhead = <Answer>(fetch: () => Promise<Answer>): Promise<Answer> => fetch();
