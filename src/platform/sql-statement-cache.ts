/** The app runs the same queries over and over: most of these are used again within a minute. */
const MAX_STATEMENTS = 100;

/** Prepared statements that are not in use, least recently used first. */
export class StatementCache<Statement> {
  private readonly statements = new Map<string, Statement>();

  /** Removes the statement, so that no one else can run it until it is put back. */
  take(sql: string): Statement | undefined {
    const statement = this.statements.get(sql);
    this.statements.delete(sql);
    return statement;
  }

  /** Returns a statement to finalize if there are too many. */
  putBack(sql: string, statement: Statement): Statement | undefined {
    if (this.statements.has(sql)) return statement; // two were running at the same time
    this.statements.set(sql, statement);
    if (this.statements.size <= MAX_STATEMENTS) return undefined;
    const [oldest] = this.statements.keys();
    return this.take(oldest!);
  }

  takeAll(): Statement[] {
    const statements = [...this.statements.values()];
    this.statements.clear();
    return statements;
  }
}
