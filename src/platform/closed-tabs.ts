import { createCrossTabChannel } from './cross-tab-channel';

/** Fires whenever a tab is gone, however it ended. */
export const closedTabChannel = createCrossTabChannel<null>('closed-tab');

/** Fires when a tab that kept the database files to itself is gone, as tabs of an earlier version did. */
export const releasedFilesChannel = createCrossTabChannel<null>('freed-files');

/** Fires when an open database was in the memory of a tab that is gone, so that nothing is left of it. */
export const lostDatabaseChannel = createCrossTabChannel<null>('lost-database');
