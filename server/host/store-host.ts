import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import type { StoreDatabases } from '../database/files/stores';
import { HostPairing } from './pairing';

/** How the store's computer answers on the store's network; other than ready only while a test says so. */
export const lanModes = ['ready', 'starting', 'absent', 'other-shop'] as const;
export type LanMode = (typeof lanModes)[number];

interface DatabasePlace {
  id: Id;
  elsewhere: 0 | 1;
}

const servedResource = 'host_resource_id';

/** The store's computer: which shop's database it serves, and where. */
export class StoreHost {
  lan: LanMode = 'ready';
  /** The server reaches it, and so do devices outside the store. */
  online = true;
  /** Known once it listens. */
  url = '';
  /** What the connection's details name; a real computer would ask its network card. */
  readonly network = { name: 'YONGXING-5G（演示）', adapter: 'Wi-Fi' };
  readonly pairing = new HostPairing();

  private isAnswering = true;

  constructor(
    private readonly db: Database,
    private readonly stores: Pick<StoreDatabases, 'isDamaged'>,
  ) {}

  /** The store's database answers the computer that keeps it. Only a test says that it doesn't; a damaged one can't. */
  get answers(): boolean {
    return this.isAnswering && !(this.resourceId !== null && this.stores.isDamaged(this.resourceId));
  }

  set answers(answers: boolean) {
    this.isAnswering = answers;
  }

  /** The store database on this computer. */
  get resourceId(): Id | null {
    return (
      this.db.prepare<[string], { value: string }>('SELECT value FROM settings WHERE name = ?').get(servedResource)
        ?.value ?? null
    );
  }

  /** The store database that devices find here on the store's network. */
  get lanResourceId(): Id | null {
    return this.lan === 'other-shop' ? 'another-shop' : this.resourceId;
  }

  serve(resourceId: Id): void {
    this.db.prepare('INSERT OR REPLACE INTO settings (name, value) VALUES (?, ?)').run(servedResource, resourceId);
  }

  /** Whether the server reaches the computer with this database. */
  isOnline(resource: DatabasePlace): boolean {
    return resource.elsewhere === 1 || (this.online && this.resourceId === resource.id);
  }

  /** Whether devices reach this database through the server now. */
  reaches(resource: DatabasePlace): boolean {
    return this.isOnline(resource) && (resource.elsewhere === 1 || this.answers);
  }

  /** The same for a page on the computer itself, which needs no server. */
  reachesHere(resource: DatabasePlace): boolean {
    return resource.elsewhere === 1 || (this.answers && this.resourceId === resource.id);
  }

  /** Whether a page that this server or this computer has served reaches the database through it now. */
  isConnected(servedBy: 'server' | 'host', resource: DatabasePlace): boolean {
    return servedBy === 'host' ? this.reachesHere(resource) : this.reaches(resource);
  }
}
