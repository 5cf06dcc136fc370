/*
 * Holds the app state's notice fields, unset and with a zero deadline.
 */
import type { AppState } from '../core/state';

export const uiState = {
  noticeExitTimer: null,
  noticeDeadline: 0,
  noticeRing: null,
  noticeHome: null,
} satisfies Partial<AppState>;
