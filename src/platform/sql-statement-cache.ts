/** The app runs the same queries over and over: most of these are used again within a minute. */
const KEPT = 100;

/** Prepared statements that are not in use, least recently used first. */
export class StatementCache<Statement> {
  private readonly waiting = new Map<string, Statement>();

  /** Removes the statement, so that no one else can run it until it is put back. */
  take(sql: string): Statement | undefined {
    const statement = this.waiting.get(sql);
    this.waiting.delete(sql);
    return statement;
  }

  /** Returns a statement to finalize if there are too many. */
  putBack(sql: string, statement: Statement): Statement | undefined {
    if (this.waiting.has(sql)) return statement; // two were running at the same time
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
