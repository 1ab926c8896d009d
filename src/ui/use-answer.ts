import { type EffectCallback, useCallback, useEffect, useRef, useState } from 'react';
import { onLineBack } from '@/session/server-events';
import { useAppLockStore } from '@/store/app-lock-store';
import { createFreshAnswers } from '@/tools/fresh-answers';
import type { AnswerStatus } from './answer-status';
import { useLatest } from './use-latest';

export interface Answer<Value> {
  status: AnswerStatus;
  /** The latest value, even if it belongs to the previous question. Null if there is none. */
  value: Value | null;
  /** For a user who does not want to wait until the connection is back. */
  retry(): void;
}

type End<Value> = { status: 'success'; value: Value } | { status: 'error'; reason: unknown };

/**
 * Sends requests until there is a response: what has failed, or hangs on a dead connection, is requested
 * again as soon as the connection is back.
 */
function keepAsking<Value>(ask: () => Promise<Value>, tell: (end: End<Value>) => void) {
  const answers = createFreshAnswers();
  /** Number of requests for a value, and the latest of them that was satisfied. */
  let wanted = 0;
  let answered = 0;
  /** Only the failure of the latest attempt counts. */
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

/** Identifies everything that the result depends on. Null, or a missing route parameter, sends no request. */
export type Question = string | null | undefined;

interface Given<Value> {
  status: AnswerStatus;
  value?: Value;
  /** The reason for the failure. */
  reason?: unknown;
  question: string;
  /** The decoy chats were displayed. */
  isMadeUp: boolean;
}

/** Shared by the hooks for server data. `begin` is the effect that sends the request. */
export function useAsking<Value>(question: Question, ask: () => Promise<Value>, pauseMs = 0) {
  const isMadeUp = useAppLockStore((state) => state.decoyMode);
  const [given, setGiven] = useState<Given<Value> | null>(null);
  const asking = useRef<ReturnType<typeof keepAsking<Value>> | null>(null);
  const askNow = useLatest(ask);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another pause is not another question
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

  /** Sends the request again. Resolves once it has succeeded or failed. */
  const reload = useCallback(async () => {
    setGiven((shown) => shown && { ...shown, status: 'loading' });
    await asking.current?.askAnew();
  }, []);
  return { begin, given: given?.isMadeUp === isMadeUp ? given : null, setGiven, asking, reload };
}

/**
 * Queries the server; without a question, it forgets the last result. A failed request is repeated as soon as
 * the connection is back. `pauseMs` debounces a text that is being typed.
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
