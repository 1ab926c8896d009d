import { eventsBetweenTabs } from './other-tabs';

/** Told whenever a tab has gone, however it ended. */
export const closedTabs = eventsBetweenTabs<null>('closed-tab');

/**
 * Told when all pages have to begin anew: the database that they have open is lost with its tab, or a tab of a former
 * version has gone, which kept the files to itself.
 */
export const newBeginning = eventsBetweenTabs<null>('freed-files');
