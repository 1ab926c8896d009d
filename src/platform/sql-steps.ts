import type { BatchOptions, RawDb, SqlAnswer, SqlStep, SqlValue } from './sql-types';

/** A batch for engines that take one statement at a time. */
export async function runSteps<Answers>(
  db: Pick<RawDb, 'withTransaction'>,
  ask: (sql: string, params?: SqlValue[]) => Promise<SqlAnswer>,
  steps: SqlStep[],
  { transaction }: BatchOptions = {},
): Promise<Answers> {
  const answers: SqlAnswer[] = [];
  const askAll = async () => {
    for (const step of steps) answers.push(await ask(...step));
  };
  // One statement is whole by itself.
  await (transaction && steps.length > 1 ? db.withTransaction(askAll) : askAll());
  return answers as Answers;
}
