/**
 * The latest requests and real-time events. Never contains bodies, header values, tokens or query values:
 * users type secret phrases into searches.
 */
export interface LoggedRequest {
  number: number;
  at: string;
  /** HTTP method, or "EVENT" for a real-time event. */
  method: string;
  /** Path without the query, or the name of the event. */
  path: string;
  queryNames: string[];
  account: string | null;
  deviceId: string | null;
  status: number | null;
  durationMs: number | null;
  requestBytes: number;
  answerBytes: number;
}

const MAX_ENTRIES = 2000;

export class RequestLog {
  #entries: LoggedRequest[] = [];
  #number = 0;
  readonly #print: ((line: string) => void) | undefined;

  constructor(print?: (line: string) => void) {
    this.#print = print;
  }

  add(entry: Omit<LoggedRequest, 'number'>) {
    this.#number += 1;
    this.#entries.push({ number: this.#number, ...entry });
    if (this.#entries.length > MAX_ENTRIES * 2) this.#entries = this.#entries.slice(-MAX_ENTRIES);
    this.#print?.(
      [
        entry.at.slice(11, 23),
        entry.method,
        entry.path + (entry.queryNames.length ? `?${entry.queryNames.join('&')}` : ''),
        entry.status ?? '',
        entry.account ?? '',
        entry.durationMs === null ? '' : `${entry.durationMs.toFixed(1)} ms`,
      ]
        .filter((part) => part !== '')
        .join(' '),
    );
  }

  /** Returns the entries after the one with the number `after`, oldest first. */
  list({ after = 0, pathPrefix = '' }: { after?: number; pathPrefix?: string } = {}) {
    return this.#entries
      .slice(-MAX_ENTRIES)
      .filter((entry) => entry.number > after && entry.path.startsWith(pathPrefix));
  }

  clear() {
    this.#entries = [];
  }
}
