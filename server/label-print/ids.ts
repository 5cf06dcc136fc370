/*
 * Makes ids from their kind and 16 random bytes in hex.
 */
import { randomBytes } from 'node:crypto';
import type { Id } from '../../contract/values';

export const newId = (what: 'query' | 'batch' | 'job' | 'item' | 'page' | 'slot'): Id =>
  `${what}-${randomBytes(16).toString('hex')}`;
