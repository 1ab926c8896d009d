import { eventsBetweenTabs } from './other-tabs';

/** Told whenever a tab has gone, however it ended. */
export const closedTabs = eventsBetweenTabs<null>('closed-tab');

/** Told when a tab has gone that kept the database's files to itself, as those of a former version did. */
export const freedFiles = eventsBetweenTabs<null>('freed-files');

/** Told when a database that pages have open was in the memory of a tab that has gone, and nothing is left of it. */
export const lostDatabases = eventsBetweenTabs<null>('lost-database');
