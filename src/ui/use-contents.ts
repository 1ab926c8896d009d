import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { LOADING_FAILED } from './answer-status';
import { type Question, useAsking } from './use-answer';

/** For `Waiting`, or above a page that is drawn already. */
export interface Missing {
  /** Why the contents did not come. Null while they may still come, and once they have. */
  failure: string | null;
  onRetry(): void;
}

export interface Contents<Value> {
  /** As the server told it last, or as it was changed here since. Undefined before that: null may be an answer. */
  value: Value | undefined;
  missing: Missing;
  /** Asks anew, and ends with the answer or its failure. */
  reload(): Promise<void>;
  /** Shows what the server has confirmed meanwhile: no answer from before it counts. */
  change(edit: (shown: Value) => Value): void;
}

/**
 * What a page shows and only the server knows: asked for whenever the user comes to the page, and again when the line is
 * back or the user wants it, until it is there. The question names whose contents they are, like an id.
 */
export function useContents<Value>(
  question: Question,
  ask: () => Promise<Value>,
  failure: string | ((reason: unknown) => string) = LOADING_FAILED,
): Contents<Value> {
  const { begin, given, setGiven, asking, reload } = useAsking(question, ask);
  useFocusEffect(begin);

  const change = useCallback(
    (edit: (shown: Value) => Value) => {
      asking.current?.outdate();
      setGiven((shown) => (shown?.value === undefined ? shown : { ...shown, value: edit(shown.value) }));
    },
    [asking, setGiven],
  );
  const own = given && given.question === question ? given : null;
  const explain = () => (typeof failure === 'function' ? failure(own?.reason) : failure);
  return {
    value: own?.value,
    missing: { failure: own?.status === 'error' ? explain() : null, onRetry: () => void reload() },
    reload,
    change,
  };
}
