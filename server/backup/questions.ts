import type { Database } from 'better-sqlite3';
import { jsonBytes } from '../requests/json-reply';
import { type FeedQuestion, readFeed } from './product-feed';

/** Answered in a reader thread. */
export const backupQuestions = {
  /** The JSON of a `ProductFeedPage`. */
  productFeed: (db: Database, question: FeedQuestion): Uint8Array => jsonBytes(readFeed(db, question)),
};
