/*
 * Starts both database fields of the app state as null, meaning nothing loaded yet.
 */
import type { AppState } from '../core/state';

export const databaseState = {
  dashboard: null,
  databaseAccess: null,
} satisfies Partial<AppState>;
