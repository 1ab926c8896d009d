/** Only browsers need a snapshot: a phone has opened its database before there is anything to render. */
export {};
