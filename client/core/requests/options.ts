/** The options of `fetch` that reach the network, and the client's own. */
export interface ApiOptions
  extends Pick<RequestInit, 'method' | 'body' | 'signal' | 'cache' | 'keepalive' | 'redirect'> {
  headers?: Record<string, string>;
  /** Sent as JSON, in place of a `body`. */
  json?: object;
  /** False where a gateway or network failure must reach the caller at once; a GET is otherwise sent up to three times. */
  transientRetry?: boolean;
  /** Whether a GET that is met with silence is sent once more beside it; as `transientRetry` says when absent. */
  askedAgain?: boolean;
  /** The request must reach the network: it doesn't wait for a connection check and has no offline answer. */
  connectionDetection?: boolean;
  /** A refusal of this request says nothing about the access session or the connection. */
  preserveDatabaseSessionOnForbidden?: boolean;
  /** The product scope key that the request belongs to; it isn't sent once the page works under another one. */
  productSaveScopeKey?: string;
  /** The posting key that the request was started under; the current one when absent. */
  postingScopeKey?: string;
  /** A sale of a database that the account may not use any more: it goes out under the sign-in alone. */
  formerDatabase?: string;
  /** On the phone, reads that the user waits for overtake this one. */
  backgroundRead?: boolean;
  /** Answered only once something has happened: on the phone it takes no place among the other reads. */
  heldOpen?: boolean;
  /** For work that takes the server longer than half a minute; a shorter one doesn't count. */
  answerLimitMs?: number;
  /** Sent with POST although it only asks: without an answer nothing is left in doubt. */
  changesNothing?: boolean;
  /** This editor read runs beside another one and needn't overtake others on the phone. */
  editorSalesMetadataOverlap?: boolean;
  /** A failure of this catalogue read counts only when access was refused. */
  quietCatalogRead?: boolean;
  /** Called with the byte length of a JSON reply, also of a refusal. */
  onBackupResponseBytes?: (bytes: number) => void;
}

/** Why `api` sends a request again. Each mark stops a second time. */
interface RepeatMarks {
  /** The database host refused the session. */
  lanAuthorizationRetried?: boolean;
  /** The device's rights changed while the read was on its way. */
  databaseReadAuthorizationRetried?: boolean;
  /** A checkout request was refused: it goes out under a fresh session. */
  postingAuthorizationRetried?: boolean;
  /** The line broke while the reply was read. */
  cutOffRetried?: boolean;
  /** The database host didn't answer on the store's network. */
  lostHostRetried?: boolean;
}

export type RepeatableOptions = ApiOptions & RepeatMarks;

/** Written once, so that whatever changes later, a request that is sent again is the same. */
export function withJsonBody({ json, ...options }: RepeatableOptions): RepeatableOptions {
  if (!json) return options;
  return {
    ...options,
    headers: { 'Content-Type': 'application/json', ...options.headers },
    body: JSON.stringify(json),
  };
}
