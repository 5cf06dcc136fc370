/** One sending of a traced read. */
export interface ReadTimingAttempt {
  /** 0 when there was no reply. */
  status: number;
  duration: number;
  url: string;
  startedAt: number;
  fulfilledAt: number;
  budgetWait?: number;
  proxy?: string;
  serverTiming?: string;
  traceId?: string;
  serverVersion?: string;
}

/** What `api` reports about one request. Only reads that belong to the product being opened have the later members. */
export interface ReadTimingRequest {
  phase(label: string): void;
  end(failed?: boolean): void;
  markFetchStart?(): void;
  /** The address to send to, possibly with a mark by which the server's own times are found. */
  browserUrl?(url: string): string;
  attempt?(attempt: ReadTimingAttempt): void;
  server?(report: unknown): void;
}

export interface ProductReadTiming {
  request(url: string, options?: { method?: string }): ReadTimingRequest;
  reset(): void;
}

declare global {
  interface Window {
    VarnoProductReadTiming?: ProductReadTiming;
  }
}
