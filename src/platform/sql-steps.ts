import {
  type BatchOptions,
  checkPrecondition,
  type SqlResult,
  type SqlStep,
  type SqlValue,
} from './sql-types';

interface StatementRunner {
  runStatement(sql: string, params?: SqlValue[]): Promise<SqlResult>;
  /** Runs BEGIN, the body and COMMIT. If the body fails, runs ROLLBACK and rejects with its error. */
  withTransaction(body: () => Promise<void>): Promise<void>;
}

/** Runs a batch on engines that take one statement at a time. */
export async function runSteps<Results>(
  db: StatementRunner,
  steps: SqlStep[],
  { transaction, seen: preconditions = [] }: BatchOptions = {},
): Promise<Results> {
  const results: SqlResult[] = [];
  const runAll = async () => {
    for (const [query, values] of preconditions)
      checkPrecondition((await db.runStatement(...query)).rows, values);
    for (const step of steps) results.push(await db.runStatement(...step));
  };
  // A single statement is atomic.
  await (transaction && steps.length + preconditions.length > 1 ? db.withTransaction(runAll) : runAll());
  return results as Results;
}
