/** Only browsers need a first view: a phone has opened its database before there is anything to render. */
export {};
