/*
 * Null starting values for part of `AppState`; `satisfies` checks the names and values.
 */
import type { AppState } from './state';

export const coreState = {
  noticeTimer: null,
  databaseAccessSession: null,
  databaseConnection: null,
  authorizedLanDatabase: null,
} satisfies Partial<AppState>;
