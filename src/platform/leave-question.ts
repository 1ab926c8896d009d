/** Only browsers ask before they close something. */
export const wouldLoseWork = () => false;

export const askBeforeLeaving = <Result>(work: Promise<Result>): Promise<Result> => work;
