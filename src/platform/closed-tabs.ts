import { createCrossTabChannel } from './cross-tab-channel';

/** Fires whenever a tab has closed, even if it crashed. */
export const closedTabChannel = createCrossTabChannel<null>('closed-tab');

/** Fires when a tab with an earlier version of the app, which never shared the database files, has closed. */
export const releasedFilesChannel = createCrossTabChannel<null>('freed-files');

/** Fires when an open database is lost, because it was only in the memory of a tab that has closed. */
export const lostDatabaseChannel = createCrossTabChannel<null>('lost-database');
