import type { Id } from '../../../contract/values';
import { randomUuid } from './random-uuid';

/** The id under which the server knows one save of a product, however often it arrives. */
export const newSaveId = (): Id => `single-${randomUuid()}`;
