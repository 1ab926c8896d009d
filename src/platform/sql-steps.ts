import {
  type BatchOptions,
  checkPrecondition,
  type SqlResult,
  type SqlStep,
  type SqlValue,
} from './sql-types';

interface OneByOne {
  ask(sql: string, params?: SqlValue[]): Promise<SqlResult>;
  /** Runs BEGIN, the body and COMMIT. If the body fails, runs ROLLBACK and rejects with its error. */
  withTransaction(body: () => Promise<void>): Promise<void>;
}

/** Runs a batch on engines that take one statement at a time. */
export async function runSteps<Answers>(
  db: OneByOne,
  steps: SqlStep[],
  { transaction, preconditions = [] }: BatchOptions = {},
): Promise<Answers> {
  const answers: SqlResult[] = [];
  const askAll = async () => {
    for (const [question, values] of preconditions)
      checkPrecondition((await db.ask(...question)).rows, values);
    for (const step of steps) answers.push(await db.ask(...step));
  };
  // A single statement is atomic.
  await (transaction && steps.length + preconditions.length > 1 ? db.withTransaction(askAll) : askAll());
  return answers as Answers;
}
