import { compileForPrint } from './layout/checks';
import { publishTemplates } from './library/start';

/**
 * What labels look like: the user's templates, and the designer that changes them.
 *
 * - `library/` The user's own layouts, to choose, copy and delete
 * - `designer/` Drawing a layout with mouse and keys
 * - `design/` What is being drawn, and undoing it
 * - `layout/` What a layout can hold, on which paper, and can it be printed?
 */
export function start(): void {
  window.VarnoLabelDesigner = { compileForPrint };
  publishTemplates();
}
