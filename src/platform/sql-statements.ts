/** The app asks the same questions over and over: most of these are in use within a minute. */
const KEPT = 100;

/** Prepared statements between two uses, the one that waits longest first. */
export class IdleStatements<Statement> {
  private readonly waiting = new Map<string, Statement>();

  /** Nobody else may run it before it is put back. */
  take(sql: string): Statement | undefined {
    const statement = this.waiting.get(sql);
    this.waiting.delete(sql);
    return statement;
  }

  /** Answers one that is to be dropped, if there are too many. */
  putBack(sql: string, statement: Statement): Statement | undefined {
    if (this.waiting.has(sql)) return statement; // two ran side by side
    this.waiting.set(sql, statement);
    if (this.waiting.size <= KEPT) return undefined;
    const [oldest] = this.waiting.keys();
    return this.take(oldest!);
  }

  takeAll(): Statement[] {
    const statements = [...this.waiting.values()];
    this.waiting.clear();
    return statements;
  }
}
