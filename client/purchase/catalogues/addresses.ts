/*
 * Builds the API path of one PDF catalogue and the shop's address of its file, optionally at a
 * page.
 */
import { priceListPaths } from '../../../contract/price-lists';
import { shopAddress } from '../shop-address';

/**
 * Encoding keeps an id with a slash or question mark within one path segment.
 */
export const listPath = (id: string): string => `${priceListPaths.pdfCatalogs}/${encodeURIComponent(id)}`;

/** The original. */
export const fileAddress = (id: string, page?: number): string =>
  shopAddress(`${listPath(id)}/file`) + (page === undefined ? '' : `#page=${page}`);
