import { corePaths } from '../../../contract/core';
import { removeStored } from '../storage';

export const databaseChangeEvent = 'lumatra-database-change';
const databaseAccessRevokedEvent = 'lumatra-database-access-revoked';
/** Somebody's rights in the database changed: this account's own or, for its owner, another device's. */
export const databaseAccessChangedEvent = 'varno-database-access-change';
export const streamConnectionEvent = 'varno-database-stream';

/** Between a refused stream and the next one, doubled each time. */
const firstPauseMs = 1000;
const longestPauseMs = 30_000;

/**
 * The server's word of changes in one store database at a time. Closed while the page can't be seen; what the page
 * missed meanwhile comes when it is opened again.
 */
export class DatabaseEventStream {
  /** The newest event that the page has seen, by resource. A new page starts without any. */
  #lastEventIds = new Map<string, number>();
  #source: EventSource | null = null;
  #servedResource = '';
  /** The resource to follow, also while the stream is closed for a hidden page. */
  #wantedResource = '';
  #reopening: ReturnType<typeof setTimeout> | undefined;
  #refusals = 0;
  readonly #reportRevocation: () => void;

  constructor(reportRevocation: () => void) {
    this.#reportRevocation = reportRevocation;
  }

  connect(resourceId: string | null | undefined): void {
    const resource = String(resourceId ?? '');
    this.#wantedResource = resource;
    if (!resource || document.visibilityState !== 'visible') {
      this.close(true);
      return;
    }
    const isOpen = this.#source !== null && this.#source.readyState !== EventSource.CLOSED;
    if (isOpen && this.#servedResource === resource) return;
    this.close(true);
    this.#servedResource = resource;
    this.#source = this.#open(resource);
  }

  close(keepResource = false): void {
    if (!keepResource) this.#wantedResource = '';
    clearTimeout(this.#reopening);
    this.#source?.close();
    this.#source = null;
    this.#servedResource = '';
  }

  /** Follows the page: no stream while it is hidden or left, the same one again when it is back. */
  followPage(): void {
    const resume = (): void => {
      if (this.#wantedResource) this.connect(this.#wantedResource);
    };
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') resume();
      else this.close(true);
    });
    window.addEventListener('pageshow', resume);
    window.addEventListener('pagehide', () => this.close(true));
  }

  #open(resource: string): EventSource {
    const lastEventId = this.#lastEventIds.get(resource);
    const query = lastEventId === undefined ? 'after=0&live=1' : `after=${lastEventId}`;
    const known = knownRights(resource);
    const rights = known && `&rights=${encodeURIComponent(known)}`;
    const address = `${corePaths.resources}${encodeURIComponent(resource)}/events?${query}${rights}`;
    const source = new EventSource(address, { withCredentials: true });
    let idBefore = '';
    const listen = (name: string, handle: (event: MessageEvent, id: number) => void): void =>
      source.addEventListener(name, (event: MessageEvent) => {
        // Events of a source that was closed or replaced may still be queued.
        if (source !== this.#source) return;
        // The browser repeats the last id on an event that has none of its own.
        const hasOwnId = event.lastEventId !== idBefore;
        idBefore = event.lastEventId;
        handle(event, hasOwnId ? Number(event.lastEventId) || 0 : 0);
      });

    source.addEventListener('open', () => {
      this.#refusals = 0;
      this.#tellConnection(source, true);
    });
    source.addEventListener('error', () => {
      this.#tellConnection(source, false);
      if (source === this.#source && source.readyState === EventSource.CLOSED) this.#reopenLater();
    });
    listen('database-ready', ({ data }) => {
      const newest = readRecord(data).event_id;
      if (typeof newest === 'number' && newest >= 0) this.#lastEventIds.set(resource, newest);
    });
    listen('database-change', ({ data }, id) => {
      if (id !== 0) {
        if (id <= (this.#lastEventIds.get(resource) ?? 0)) return;
        this.#lastEventIds.set(resource, id);
      }
      document.dispatchEvent(new CustomEvent(databaseChangeEvent, { detail: readRecord(data) }));
    });
    listen('access-changed', ({ data }) => {
      // A browser that comes back by itself names the rights of when the stream was opened.
      const { rights } = readRecord(data);
      if (rights && rights === knownRights(resource)) return;
      document.dispatchEvent(new CustomEvent(databaseAccessChangedEvent));
    });
    listen('access-revoked', () => this.#revoke());
    return source;
  }

  /** A browser comes back by itself after a lost line, but never after an answer such as a gateway's 502. */
  #reopenLater(): void {
    const pause = Math.min(firstPauseMs * 2 ** this.#refusals, longestPauseMs);
    this.#refusals += 1;
    clearTimeout(this.#reopening);
    this.#reopening = setTimeout(() => this.connect(this.#wantedResource), pause);
  }

  #tellConnection(source: EventSource, connected: boolean): void {
    if (source !== this.#source) return;
    const detail = { resourceId: this.#servedResource, connected };
    window.dispatchEvent(new CustomEvent(streamConnectionEvent, { detail }));
  }

  #revoke(): void {
    this.close();
    removeStored('lumatraSelectedDatabaseResource');
    this.#reportRevocation();
    document.dispatchEvent(new CustomEvent(databaseAccessRevokedEvent));
  }
}

/** The server tells at once when they were changed while the page was hidden or had no line. Empty without any. */
function knownRights(resource: string): string {
  const lease = window.lumatraOfflineAuthorizationLease;
  return lease?.resource_id === resource ? lease.permission_version : '';
}

/** An empty or unreadable text gives an empty record: the page still has to hear of the change. */
function readRecord(text: unknown): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(String(text));
    return typeof value === 'object' && value !== null ? { ...value } : {};
  } catch {
    return {};
  }
}
