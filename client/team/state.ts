/*
 * Starts both team fields at null; satisfies checks them against AppState.
 */
import type { AppState } from '../core/state';

export const teamState = {
  account: null,
  teamTarget: null,
} satisfies Partial<AppState>;
