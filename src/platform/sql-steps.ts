import { type BatchOptions, checkSeen, type SqlAnswer, type SqlStep, type SqlValue } from './sql-types';

interface OneByOne {
  ask(sql: string, params?: SqlValue[]): Promise<SqlAnswer>;
  /** BEGIN, the body, COMMIT; ROLLBACK and the body's failure when it fails. */
  withTransaction(body: () => Promise<void>): Promise<void>;
}

/** A batch for engines that take one statement at a time. */
export async function runSteps<Answers>(
  db: OneByOne,
  steps: SqlStep[],
  { transaction, seen = [] }: BatchOptions = {},
): Promise<Answers> {
  const answers: SqlAnswer[] = [];
  const askAll = async () => {
    for (const [question, values] of seen) checkSeen((await db.ask(...question)).rows, values);
    for (const step of steps) answers.push(await db.ask(...step));
  };
  // One statement is whole by itself.
  await (transaction && steps.length + seen.length > 1 ? db.withTransaction(askAll) : askAll());
  return answers as Answers;
}
