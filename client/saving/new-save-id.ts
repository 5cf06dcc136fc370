import type { Id } from '../../contract/values';
import { randomUuid } from '../core/values/random-uuid';

/** For a save that no editor has given its id. */
export const newSaveId = (): Id => `single-${randomUuid()}`;
