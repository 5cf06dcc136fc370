/*
 * Sends the inquiry's two kinds of catalogue read, searches and newest changes, down one path: the
 * query becomes an address with the category filter added, the API is asked, and the reply must be
 * a list. The caller's options, such as an abort signal, are passed on.
 */
import {
  type CatalogListQuery,
  type CatalogSearchQuery,
  type InquiryRow,
  inquiryPaths,
} from '../../../contract/inquiry';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { applyProductCategoryParams } from '../categories/filter';

/** The inquiry's reads of the store's catalogue, each narrowed to the chosen categories. */

type Query = { readonly [name: string]: string | number };

/**
 * Every value is turned into text, so an `undefined` one would go out as the word `undefined`;
 * leave such a name out.
 */
export function catalogueAddress(path: string, query: Query): string {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) parameters.set(name, String(value));
  return `${path}?${applyProductCategoryParams(parameters)}`;
}

/** Reads are sent as texts; the names are the contract's. */
type ListQuery = Required<Pick<CatalogListQuery, 'store_id' | 'limit' | 'offset'>>;
type SearchQuery = ListQuery & { q: string; mode: string } & Pick<CatalogSearchQuery, 'sales_match'>;

async function readProducts(path: string, query: Query, options?: ApiOptions): Promise<InquiryRow[]> {
  const reply = await services.api<unknown>(catalogueAddress(path, query), options);
  // An empty list passes; null or an object throws. The rows themselves aren't looked at.
  if (!Array.isArray(reply)) throw new Error('商品数据库的答复不完整，请重新查询');
  return reply;
}

export const searchProducts = (query: SearchQuery, options?: ApiOptions): Promise<InquiryRow[]> =>
  readProducts(inquiryPaths.search, { ...query }, options);

export const readRecentProducts = (query: ListQuery, options?: ApiOptions): Promise<InquiryRow[]> =>
  readProducts(inquiryPaths.recent, { ...query }, options);
