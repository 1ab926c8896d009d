import { useEffect, useState } from 'react';
import { onLineBack } from '@/session/server-events';
import { useAppLockStore } from '@/store/app-lock-store';
import type { AnswerStatus } from './answer-status';

export interface Answer<Value> {
  status: AnswerStatus;
  /** Until the next one comes, that to the question before. Null: there is none. */
  value: Value | null;
}

interface Given<Value> extends Answer<Value> {
  question: string;
  /** The made-up chats were on show. */
  isMadeUp: boolean;
}

/**
 * Asks the server. `question` names everything that the answer depends on; null asks nothing, and forgets what was
 * answered. What has failed is asked again as soon as the line is back. For a text that is being typed, `pauseMs` waits
 * for the last letter.
 */
export function useAnswer<Value>(
  question: string | null,
  ask: () => Promise<Value>,
  pauseMs = 0,
): Answer<Value> {
  const isMadeUp = useAppLockStore((state) => state.decoyMode);
  const [given, setGiven] = useState<Given<Value> | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the question names what `ask` depends on
  useEffect(() => {
    if (question === null) return setGiven(null);
    /** The number of the last attempt: only its failure counts. */
    let attempt = 0;
    let isAnswered = false;
    const tryToAsk = async () => {
      attempt += 1;
      const own = attempt;
      const answer = await ask().then(
        (value) => ({ status: 'success' as const, value }),
        () => ({ status: 'error' as const, value: null }),
      );
      if (attempt === 0 || isAnswered) return; // nobody waits any more
      if (answer.status === 'error' && own !== attempt) return;
      isAnswered = answer.status === 'success';
      setGiven({ ...answer, question, isMadeUp });
    };
    const timer = setTimeout(tryToAsk, pauseMs);
    const stop = onLineBack(() => attempt > 0 && !isAnswered && tryToAsk());
    return () => {
      attempt = 0;
      clearTimeout(timer);
      stop();
    };
  }, [question, isMadeUp]);

  if (given?.isMadeUp !== isMadeUp) return { status: 'loading', value: null };
  return { status: given.question === question ? given.status : 'loading', value: given.value };
}
