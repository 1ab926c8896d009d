/** Always true here: only browsers may lack files for a database. */
export async function isPersistentSqliteSupported(): Promise<boolean> {
  return true;
}
