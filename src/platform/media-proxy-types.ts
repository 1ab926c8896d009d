/** What a player asks of the proxy. */
export interface MediaProxyRequest {
  requestId: string;
  path: string;
  method: string;
  /** Absent when the whole file is wanted. Below zero it counts from the end of the file. */
  rangeStart?: number;
  /** The last byte, included. */
  rangeEnd?: number;
}

/** The phone app's own module: a small server that only this device reaches. */
export interface MediaProxyModule {
  start(): Promise<number>;
  respond(requestId: string, status: number, headers: Record<string, string>): Promise<boolean>;
  write(requestId: string, bytes: Uint8Array): Promise<boolean>;
  end(requestId: string): Promise<void>;
  addListener(event: 'onRequest', listener: (request: MediaProxyRequest) => void): { remove(): void };
  addListener(event: 'onClose', listener: (closed: { requestId: string }) => void): { remove(): void };
}
