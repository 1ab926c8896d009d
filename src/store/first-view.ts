/** A phone has opened its database before there is anything to draw. */
export {};
