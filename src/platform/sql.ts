export {
  copyDatabase,
  deleteDatabase,
  openDatabase,
  openDatabaseFromImage,
  openMemoryDatabase,
} from './sql-expo';
export type * from './sql-types';

export const sqlHost: { kind: 'phone' | 'browser' | 'test' } = { kind: 'phone' };

/** Only browsers have tabs that can hold each other's files. */
export async function isDatabaseHeldElsewhere(_name: string): Promise<boolean> {
  return false;
}
