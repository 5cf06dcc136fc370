import type { Database } from 'better-sqlite3';
import { jsonBytes } from '../requests/json-reply';
import { readFeed } from './product-feed';

/** Answered in a reader thread. */
export const backupQuestions = {
  /** The JSON of a `ProductFeedPage`. */
  productFeed: (db: Database, { cursor, limit }: { cursor: number; limit: number }): Uint8Array =>
    jsonBytes(readFeed(db, cursor, limit)),
};
