import { csrfCookie } from '../../../contract/core';
import { state } from '../state';
import { cookieValue } from './cookie-value';

/** What requests and sessions depend on: take them with `holdCurrent` before a wait. */

export function connectionGeneration(): number {
  return state.connectionGeneration ?? 0;
}

export function connectedResourceId(): string {
  return String(state.databaseConnection?.resource_id ?? '');
}

/** New at every sign-in, so that nothing of an earlier one is used. */
export function accountScope(): string {
  return cookieValue(csrfCookie);
}

/** The session by its token: the record itself is replaced when its lease has been verified. */
export function accessToken(): string {
  return state.databaseAccessSession?.access_token ?? '';
}
