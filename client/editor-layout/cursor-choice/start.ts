import { provide } from '../../core/services';
import { chooseCursorField } from './choice';

/** A copy of the editor in which the user points at the field to start in. */
export function start(): void {
  provide({ chooseCursorField });
}
