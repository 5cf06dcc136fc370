import { corePaths } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import { editorPaths } from '../../../contract/editor';
import { inquiryPaths } from '../../../contract/inquiry';

/** A chosen store of the inquiry that is a whole database, not a part of the present one. */
export const databaseStorePrefix = 'database:';

/** Served by the store's database itself: over the store's network, or handed on by the server. */
const databaseBranches = [
  editorPaths.products,
  '/api/pos-barcode-resolution',
  '/api/pos-suppliers',
  '/api/pos-units',
  '/api/pos-categories',
  '/api/pos-sales',
  '/api/pos-cashiers',
  '/api/pos-promotions',
  '/api/pos-label-baseline',
  '/api/local-product-backup',
  '/api/android/product-backup',
  '/api/label-print',
  '/api/price-tables',
];
const storeResourceBranches = [
  databasePaths.dashboard,
  databasePaths.ownHost,
  '/api/scale-labels',
  '/api/compatible-backup',
  '/api/outage-checkout',
  '/api/tax-invoices',
  '/api/payment-notices',
  // Wholesalers: their accounts, schedules and prices, and what is made of them
  '/api/crawlers',
  '/api/custom-crawlers',
  '/api/crawler-runs',
  '/api/crawler-schedules',
  '/api/result-runs',
  '/api/purchase-results',
  '/api/promotion-combos',
  '/api/pdf-catalogs',
  '/api/sku-bindings',
];
const databaseLeaves: string[] = [editorPaths.status, editorPaths.metadata];
const catalogReads: string[] = [inquiryPaths.search, inquiryPaths.list, inquiryPaths.recent];

const writes = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);

const grant = /^\/api\/database-access\/grants(\/[^/]+(\/(state|delete))?)?$/;
const storeCatalog = /^\/api\/store\/v1\/catalog\/(categories|product-codes)(\/|$)/;
const postedReceipt = /^\/api\/outage-checkout\/receipts\/[^/]+\/post$/;
const editorRead =
  /(\/editor-context|\/pos-barcode-resolution\/[^/?]+|\/pos-product-metadata|\/pos-suppliers\/choices|\/pos-products\/[^/?]+\/(sales|recent-sales))(\?|$)/;

/** What `api` must know of a request before it sends it. */
export interface RequestKind {
  /** Changes something: carries the CSRF token. */
  isWrite: boolean;
  isProductWrite: boolean;
  /** A list of the inquiry, whose failure the database's status shows. */
  isCatalogRead: boolean;
  /** Answered with tens of thousands of products. */
  isLongRead: boolean;
  /** The database that a catalogue read names by its store; empty when it names none. */
  namedDatabase: string;
  /** Reads one product of the database named in the query. */
  isNamedProductRead: boolean;
  isStoreCatalog: boolean;
  /** Carries the present database's id without being sent to it. */
  isStoreResource: boolean;
  isCheckoutPosting: boolean;
  isCashier: boolean;
  /** Cashier requests that always go out under the posting authorization. */
  isPostingCashier: boolean;
  /** … and that must agree with its database. */
  isCashierPosting: boolean;
  isGrant: boolean;
}

export function isBelow(path: string, branch: string): boolean {
  return path === branch || path.startsWith(`${branch}/`);
}

function isWriteMethod(method: string): boolean {
  return writes.has(method);
}

export function isCatalogReadPath(path: string): boolean {
  return catalogReads.includes(path);
}

export function isDatabasePath(path: string): boolean {
  return databaseLeaves.includes(path) || databaseBranches.some((branch) => isBelow(path, branch));
}

/** Printing goes through the server even where the database host is near: its other printers must see the jobs. */
export function isNeverLan(path: string): boolean {
  return path.startsWith('/api/label-print/');
}

export function databaseOfStore(storeId: string): string {
  return storeId.startsWith(databaseStorePrefix) ? storeId.slice(databaseStorePrefix.length) : '';
}

export function requestKind(address: string, method: string): RequestKind {
  const { pathname: path, searchParams: query } = new URL(address, 'http://page');
  const isWrite = isWriteMethod(method);
  const isCatalogRead = method === 'GET' && isCatalogReadPath(path);
  return {
    isWrite,
    isProductWrite: isWrite && isBelow(path, editorPaths.products),
    isCatalogRead,
    isLongRead: isCatalogRead || path === '/api/outage-checkout/catalog',
    namedDatabase: isCatalogRead ? databaseOfStore(query.get('store_id') ?? '') : '',
    isNamedProductRead: path === '/api/catalog/product' && query.has('resource_id'),
    isStoreCatalog: storeCatalog.test(path),
    isStoreResource: storeResourceBranches.some((branch) => isBelow(path, branch)),
    isCheckoutPosting:
      path.startsWith('/api/pos-shifts/') ||
      path === '/api/outage-checkout/entry' ||
      path === '/api/outage-checkout/entry-offline-sync' ||
      (path === '/api/outage-checkout/receipts' && method === 'POST') ||
      postedReceipt.test(path),
    isCashier: isBelow(path, '/api/pos-cashiers') || isBelow(path, '/api/pos-shifts'),
    isPostingCashier: path === '/api/pos-cashiers/roster',
    isCashierPosting: path.startsWith('/api/pos-cashiers/work-sessions/'),
    isGrant: grant.test(path),
  };
}

/** Whether the user waits for the reply, so that it overtakes other reads on the phone. */
export function isForegroundRead(address: string, isSecondEditorRead = false): boolean {
  const { pathname } = new URL(address, 'http://page');
  if (pathname === databasePaths.access || pathname === databasePaths.sessions) return true;
  return !isSecondEditorRead && editorRead.test(address);
}

/** A refusal here says nothing about the products, so the phone's copy of them stays. */
export function sparesProductBackup(address: string, onPhone: boolean): boolean {
  const { pathname: path } = new URL(address, 'http://page');
  if (path === '/api/team/relay' || path.startsWith('/api/identity/')) return true;
  return onPhone && (requestKind(address, 'GET').isCashier || path.startsWith('/api/outage-checkout/'));
}

/** Where a reply holds the signed-in user: in a field of the overview, or as the whole record. */
export function identityReply(address: string): 'field' | 'record' | null {
  const { pathname: path } = new URL(address, 'http://page');
  if (path === databasePaths.dashboard) return 'field';
  return path === corePaths.account || path === corePaths.me ? 'record' : null;
}
