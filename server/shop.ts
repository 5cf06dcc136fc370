import type { Database } from 'better-sqlite3';
import type { DesktopSignIn } from './core/desktop-sign-in';
import type { StrangerLimits } from './core/stranger-limits';
import type { ChangeStreams } from './database/changes';
import type { StoreDatabases } from './database/files/stores';
import type { SigningKey } from './database/signing-key';
import type { FeedbackInbox } from './feedback/inbox';
import type { StoreBackups } from './host/backups';
import type { StoreHost } from './host/store-host';
import type { PaymentNotices } from './payment-notices/notices';
import type { SalaryIndexSeries } from './payroll/salary-indices';
import type { Crawls } from './purchase/runs/crawls';
import type { Readers } from './reading/readers';
import type { ServerSettings } from './settings';
import type { QuoteSources } from './tools/quote-sources';

/** What every route works with: `shop` in a route file, `request.server.shop` elsewhere. */
export interface Shop {
  /** Accounts, sessions, grants and all else that belongs to no single store. */
  readonly db: Database;
  /** The stores' own databases, one file each. */
  readonly stores: StoreDatabases;
  readonly readers: Readers;
  readonly changes: ChangeStreams;
  /** The store's computer. */
  readonly host: StoreHost;
  readonly backups: StoreBackups;
  /** Wholesalers' prices that are being read. */
  readonly crawls: Crawls;
  readonly payments: PaymentNotices;
  /** Of exchange rates. */
  readonly quotes: QuoteSources;
  /** Of prices and wages. */
  readonly salaryIndices: SalaryIndexSeries;
  readonly feedback: FeedbackInbox;
  readonly settings: ServerSettings;
  readonly dataDir: string;
  readonly leases: SigningKey;
  /** Who may open a till without a network. */
  readonly cashierGrants: SigningKey;
  readonly desktop: DesktopSignIn;
  readonly strangers: StrangerLimits;
  /** The built client. */
  readonly clientDir: string;
  /** Address of the product's pages, as people know it; complete once it listens. */
  url: string;
  /** The same for a browser on this computer. */
  localUrl: string;
  /** Milliseconds; tests set it. */
  now(): number;
}

/** Where a request came in: at the product's server, or at the store's computer on the store's own network. */
export type ServedBy = 'server' | 'host';

declare module 'fastify' {
  interface FastifyInstance {
    shop: Shop;
    servedBy: ServedBy;
  }
}
