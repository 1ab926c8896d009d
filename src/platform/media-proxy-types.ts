/** A request from a player to the proxy. */
export interface MediaProxyRequest {
  requestId: string;
  path: string;
  method: string;
  /** Absent if the whole file is requested. Negative values count from the end of the file. */
  rangeStart?: number;
  /** The last byte, inclusive. */
  rangeEnd?: number;
}

/** The native module of the phone app: a small server that only this device can reach. */
export interface MediaProxyModule {
  start(): Promise<number>;
  respond(requestId: string, status: number, headers: Record<string, string>): Promise<boolean>;
  write(requestId: string, bytes: Uint8Array): Promise<boolean>;
  end(requestId: string): Promise<void>;
  addListener(event: 'onRequest', listener: (request: MediaProxyRequest) => void): { remove(): void };
  addListener(event: 'onClose', listener: (closed: { requestId: string }) => void): { remove(): void };
}
