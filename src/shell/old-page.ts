/** Only pages outlive their version. */
export {};
