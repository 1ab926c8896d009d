import { type EffectCallback, useCallback, useEffect, useRef, useState } from 'react';
import { onLineBack } from '@/session/server-events';
import { useAppLockStore } from '@/store/app-lock-store';
import { createFreshAnswers } from '@/tools/fresh-answers';
import type { AnswerStatus } from './answer-status';
import { useLatest } from './use-latest';

export interface Answer<Value> {
  status: AnswerStatus;
  /** Until the next one comes, that to the question before. Null: there is none. */
  value: Value | null;
  /** For whoever does not want to wait for the line. */
  retry(): void;
}

type End<Value> = { status: 'success'; value: Value } | { status: 'error'; reason: unknown };

/** Asks until there is an answer: what has failed, or hangs on a dead line, is asked again as soon as the line is back. */
function keepAsking<Value>(ask: () => Promise<Value>, tell: (end: End<Value>) => void) {
  const answers = createFreshAnswers();
  /** Each time that somebody wants to know counts, and the last one that was satisfied. */
  let wanted = 0;
  let answered = 0;
  /** Only the failure of the last attempt is one. */
  let attempts = 0;
  let isOver = false;

  async function attempt() {
    attempts += 1;
    const own = attempts;
    const wish = wanted;
    const take = (value: Value) => {
      answered = Math.max(answered, wish);
      if (!isOver) tell({ status: 'success', value });
    };
    await answers.ask(ask, take).catch((reason) => {
      if (!isOver && own === attempts && answered < wanted) tell({ status: 'error', reason });
    });
  }
  const stopListening = onLineBack(() => answered < wanted && attempt());
  return {
    askAnew() {
      wanted += 1;
      return attempt();
    },
    outdate: () => answers.outdate(),
    stop() {
      isOver = true;
      stopListening();
    },
  };
}

/** Names everything that the answer depends on. Null, or a parameter that an address lacks, asks nothing. */
export type Question = string | null | undefined;

interface Given<Value> {
  status: AnswerStatus;
  value?: Value;
  /** Why it has failed. */
  reason?: unknown;
  question: string;
  /** The made-up chats were on show. */
  isMadeUp: boolean;
}

/** What hooks for answers have in common: `begin` is the effect that asks. */
export function useAsking<Value>(question: Question, ask: () => Promise<Value>, pauseMs = 0) {
  const isMadeUp = useAppLockStore((state) => state.decoyMode);
  const [given, setGiven] = useState<Given<Value> | null>(null);
  const asking = useRef<ReturnType<typeof keepAsking<Value>> | null>(null);
  const askNow = useLatest(ask);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another pause is no other question
  const begin: EffectCallback = useCallback(() => {
    if (typeof question !== 'string') return setGiven(null);
    const own = keepAsking(askNow, (end) =>
      setGiven((before) => {
        const isSame = before?.question === question && before?.isMadeUp === isMadeUp;
        return { value: isSame ? before?.value : undefined, ...end, question, isMadeUp };
      }),
    );
    asking.current = own;
    const timer = pauseMs > 0 ? setTimeout(own.askAnew, pauseMs) : void own.askAnew();
    return () => {
      clearTimeout(timer);
      own.stop();
      asking.current = null;
    };
  }, [question, isMadeUp]);

  /** Asks anew, and ends with the answer or its failure. */
  const reload = useCallback(async () => {
    setGiven((shown) => shown && { ...shown, status: 'loading' });
    await asking.current?.askAnew();
  }, []);
  return { begin, given: given?.isMadeUp === isMadeUp ? given : null, setGiven, asking, reload };
}

/**
 * Asks the server; without a question it forgets what was answered. What has failed is asked again as soon as the line
 * is back. For a text that is being typed, `pauseMs` waits for the last letter.
 */
export function useAnswer<Value>(question: Question, ask: () => Promise<Value>, pauseMs = 0): Answer<Value> {
  const { begin, given, reload } = useAsking(question, ask, pauseMs);
  useEffect(begin, [begin]);
  return {
    status: given && given.question === question ? given.status : 'loading',
    value: given?.value ?? null,
    retry: () => void reload(),
  };
}
