import type { AuthStatus } from '../../../contract/core';
import { findLoginElements, type LoginElements } from './elements';

/** "personnel" hands a staff account over to the native shell; the others talk to the server. */
export type LoginMode = 'login' | 'register' | 'recover' | 'personnel';

/** How the page is left: by a step forward, or in its place. */
export type Departure = Record<'open' | 'replace', (address: string) => void>;

/** The login page's working record, one a page load. */
interface LoginPage extends LoginElements {
  mode: LoginMode;
  /** The server has no account yet: signing in makes the first one. */
  setupMode: boolean;
  /** The pages are served by the store's own computer. */
  localStoreMode: boolean;
  nextAfterLogin: '/app' | '/database-setup';
  /**
   * Raised by every change of mode and every hand-over of a staff account. Whoever waits for something takes it before
   * and drops the outcome when it has changed.
   */
  authEpoch: number;
  /** A sign-in, set-up, recovery or registration is running. */
  ownerSubmitting: boolean;
  /** A staff account is with the native shell: nothing else may start. */
  employeeHandoff: boolean;
  usernameCheckTimer: number;
  /** Raised by every change of the username; answers to older questions are dropped. */
  usernameCheckSequence: number;
  /** What the server says of itself and of this page; null until it is asked, and after a failure. */
  status: Promise<Partial<AuthStatus>> | null;
  /** Where the districts of a province are asked for. */
  georefUrl: string;
  departure: Departure;
  /** Another page is on its way: nothing more may be sent from this one. */
  isLeaving: boolean;
}

export const page = {} as LoginPage;

export const browserDeparture: Departure = {
  open: (address) => location.assign(address),
  replace: (address) => location.replace(address),
};

export function beginPage(departure: Departure): void {
  Object.assign(page, findLoginElements(), {
    mode: 'login',
    setupMode: false,
    localStoreMode: false,
    nextAfterLogin: '/app',
    authEpoch: 0,
    ownerSubmitting: false,
    employeeHandoff: false,
    usernameCheckTimer: 0,
    usernameCheckSequence: 0,
    status: null,
    georefUrl: 'https://apis.datos.gob.ar/georef',
    departure,
    isLeaving: false,
  } satisfies Omit<LoginPage, keyof LoginElements>);
}

export function leave(how: keyof Departure, address: string): void {
  page.isLeaving = true;
  page.departure[how](address);
}

/** Ten digits: a staff account of a store, never one of ours. */
export function employeeIdentifier(): boolean {
  return /^\d{10}$/.test(page.username.value.trim());
}

/** The page is busy with a staff account, or about to be. */
export function isStaffSituation(): boolean {
  return page.mode === 'personnel' || page.employeeHandoff || employeeIdentifier();
}

export function addressParameter(name: string): string | null {
  return new URLSearchParams(location.search).get(name);
}
